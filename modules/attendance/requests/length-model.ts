/** Until the models have moved: `length` tells by itself what other code reads of it. */
export const readableLengths = <M>(model: M): M => model;
