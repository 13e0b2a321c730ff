/** Whether a key belongs to an input method. Safari says so only by its
 * old code of the Enter that ends a word, and of the Escape that takes a candidate back. */
export const isComposingKey = ({ isComposing, keyCode }: KeyboardEvent) => isComposing || keyCode === 229;
