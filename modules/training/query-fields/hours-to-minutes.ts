/** Converts the typed hours for a query, which needs minutes. */
export const hoursToMinutes = (hours: string): [minutes: number] => [Number.parseInt(hours, 10) * 60];
