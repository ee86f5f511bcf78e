/** Bits of a right. The user may do something if at least one of its bits is set. */
export const BIT_VIEW = 1;
export const BIT_EDIT = 2;
export const BIT_MANAGE = 4;
export const BITS_WRITE = BIT_EDIT | BIT_MANAGE;
export const BITS_READ = BIT_VIEW | BITS_WRITE;
