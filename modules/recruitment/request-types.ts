/** By the names under which pages of others know them. */
export const requestTypes = { nJobRequstionWftId: 67104, nInterviewWftId: 67105, nHireWftId: 67106 } as const;
