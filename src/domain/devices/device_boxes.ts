// Database boxes with the cached devices and groups. Separate from their providers for code that only counts the devices
// or preloads the boxes.

export const camerasBox = 'CamerasDB'
export const groupsBox = 'GroupsDB'
