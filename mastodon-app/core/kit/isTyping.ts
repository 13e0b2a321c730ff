/** Whether a key goes into a field, and so means nothing else. */
export const isTyping = ({ target }: Event): boolean =>
  target instanceof Element && target.closest("input, textarea, select, [contenteditable]") !== null;
