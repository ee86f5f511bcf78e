/** Queries count hours in minutes. */
export const inMinutes = (hours: string): [minutes: number] => [Number.parseInt(hours, 10) * 60];
