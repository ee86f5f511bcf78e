/** Ids of request types, under the names that third-party code uses. */
export const requestTypeIds = { nLessonRegistWftId: 67360 } as const;
