/** What a notice is for its reader. */
export const noticeState = { none: -1, authoring: 0, unread: 1, read: 2 } as const;
