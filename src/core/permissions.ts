/** A right's value consists of these bits. An action is allowed if the user has one of the bits that it requires. */
export const BIT_VIEW = 1; // the right to view
export const BIT_EDIT = 2; // the right to edit
export const BIT_MANAGE = 4; // the right to manage
export const BITS_WRITE = BIT_EDIT | BIT_MANAGE; // either of them allows changes
export const BITS_READ = BIT_VIEW | BITS_WRITE; // any of them allows reading
