/** The box of the local database with the devices as they were last seen. Named here for who only wants to count them. */
export const camerasBox = 'CamerasDB'
