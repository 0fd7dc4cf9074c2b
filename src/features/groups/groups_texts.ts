import { defineTexts, pluralizeWithCount } from '../../kernel/texts'

export const groupsTexts = defineTexts({
  cameraMyGroups: 'My groups',
  cameraGroupAddTitle: 'New group',
  added: (name: string) => `“${name}” is at the end of your groups.`,
  renamed: (name: string) => `The group is now called “${name}”.`,
  deleted: (name: string) => `“${name}” was deleted.`,
  chosen: (name: string) => `The devices of “${name}” are saved.`,
  removed: (name: string) => `“${name}” isn’t in the group anymore.`,
  actionAdd: 'Add',
  devices: (count: number) => (count === 0 ? 'Empty' : pluralizeWithCount(count, 'device', 'devices')),
  actionEdit: (name: string) => `Edit ${name}`,
  cameraGroupNoGroupsMessage: {
    title: 'No groups',
    subtitle: 'Keep devices that belong together in one place, like the ones along a creek.',
  },
  cameraGroupUnableToLoadCameraGroupsTitle: 'Your groups didn’t load',

  cameraGroupDelete: {
    title: 'Delete group?',
    subtitle: (name: string) => `“${name}” will be deleted. Its devices stay as they are.`,
  },
  deleteNamed: (name: string) => `Delete ${name}`,
  actionDelete: 'Delete',

  cameraGroupEditGroupTitle: 'Edit group',
  groupNameTitle: 'Group name',
  groupNameMinCharacters: 'Use at least 2 characters.',
  editCameraGroupUnableToLoadCamerasTitle: 'Your devices didn’t load',
  editCameraEmptyGroup: 'No devices in this group',
  actionAddCamera: 'Choose devices',
  cameraEditGroupAddTo: (name: string) => `Devices in ${name}`,
  selectAll: 'Select all',
  cameraEditGroupDelete: {
    title: 'Remove from group?',
    subtitle: (name: string) => `“${name}” will be removed from this group. The device stays as it is.`,
  },
  removeNamed: (name: string) => `Remove ${name}`,
  actionRemove: 'Remove',

  cameraEditGroupErrorMessage: {
    hasAlreadyExist: 'You have a group with this name. Choose another.',
    canNotAdd: 'The group wasn’t added. Try again.',
    canNotDelete: (name: string) => `“${name}” wasn’t deleted. Try again.`,
    canNotUpdate: (name: string) => `The group is still called “${name}”. Try again.`,
    canNotAddCamerasToGroup: (name: string) => `The devices of “${name}” weren’t all saved. Try again.`,
    canNotDeleteCameraFromGroup: (name: string) => `“${name}” is still in the group. Try again.`,
  },
})
