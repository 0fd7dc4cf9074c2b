// Names of the database tables that cache the devices and groups. They have their own file for code that only counts
// the devices or reads the tables in advance.

export const camerasTableName = 'CamerasDB'
export const cameraGroupsTableName = 'GroupsDB'
