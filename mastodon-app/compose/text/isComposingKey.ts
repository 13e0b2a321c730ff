/** Whether a key belongs to an input method. Safari says so of the Enter that ends a word only by its old code. */
export const isComposingKey = ({ isComposing, keyCode }: KeyboardEvent) => isComposing || keyCode === 229;
