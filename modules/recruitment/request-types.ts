/** Ids of request types, under the names that third-party code uses. */
export const requestTypeIds = { nJobRequstionWftId: 67104, nInterviewWftId: 67105, nHireWftId: 67106 } as const;
