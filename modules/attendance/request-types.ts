/** Ids of request types, under the names that third-party code uses. */
export const requestTypeIds = {
  nChangeVaTypeWftId: 66577,
  nChangeSchdRuleWftId: 66578,
  nLeaveWftId: 66579,
  nOvertimeWftId: 66580,
  nAttendWftId: 66581,
  nTravelWftId: 66582,
  nSimpleCheckWftId: 66583,
  nFlowCheckWftId: 66584,
  nFreeStatisticsWftId: 66585,
  nBatchOtWftId: 66586,
} as const;
