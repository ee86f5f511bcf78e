/** Converts the typed hours for a query, which needs minutes. */
export const makeMinutesQueryValue = (hours: string): [minutes: number] => [Number.parseInt(hours, 10) * 60];
