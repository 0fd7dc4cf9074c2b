// The boxes of the local database with the devices and groups as they were last seen. Named here for those who don't
// know what is in them: who counts the devices, and who has them read ahead.

export const camerasBox = 'CamerasDB'
export const groupsBox = 'GroupsDB'
