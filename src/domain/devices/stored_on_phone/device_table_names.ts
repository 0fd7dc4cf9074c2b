// Names of the database tables that cache the devices and groups. They have their own file, so that importing them
// doesn't load the database classes.

export const camerasTableName = 'CamerasDB'
export const cameraGroupsTableName = 'GroupsDB'
