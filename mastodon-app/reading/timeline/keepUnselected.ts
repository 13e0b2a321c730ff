/** A double press on the head of a page loads it anew; the browser would also select the word under it. */
export const keepUnselected = (event: MouseEvent) => event.detail > 1 && event.preventDefault();
