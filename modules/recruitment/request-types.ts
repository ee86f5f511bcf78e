/** Ids of request types, under the names that third-party code uses. */
export const requestTypes = { nJobRequstionWftId: 67104, nInterviewWftId: 67105, nHireWftId: 67106 } as const;
