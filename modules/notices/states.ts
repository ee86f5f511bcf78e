/** State of a notice for the current user. */
export const noticeState = { none: -1, authoring: 0, unread: 1, read: 2 } as const;
