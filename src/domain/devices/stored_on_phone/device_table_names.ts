// Names of the database tables that cache the devices and groups. They are in a separate file, so that code that only
// needs the names doesn't have to import the classes that read and write the tables.

export const camerasTableName = 'CamerasDB'
export const cameraGroupsTableName = 'GroupsDB'
