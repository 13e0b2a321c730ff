/** Whether a press on a link asks for another tab or window, or to keep what is there: the page itself stays as it is. */
export const opensElsewhere = ({ metaKey, ctrlKey, shiftKey, altKey, button }: MouseEvent): boolean =>
  metaKey || ctrlKey || shiftKey || altKey || button === 1;
