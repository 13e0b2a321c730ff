/** Between the confirmation of a composed word and its key press, one browser has already ended the composition. */
const COMPOSING_KEY_CODE = 229;

/** Whether a key belongs to an input method, which takes Enter for the word that it is composing. */
export const isComposingKey = (event: KeyboardEvent): boolean =>
  event.isComposing || event.keyCode === COMPOSING_KEY_CODE;
