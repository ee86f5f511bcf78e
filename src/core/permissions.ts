/** A right's value consists of these bits. An action is allowed if the user has one of the bits that it requires. */
export const BIT_VIEW = 1;
export const BIT_EDIT = 2;
export const BIT_MANAGE = 4;
export const BITS_WRITE = BIT_EDIT | BIT_MANAGE;
export const BITS_READ = BIT_VIEW | BITS_WRITE;
