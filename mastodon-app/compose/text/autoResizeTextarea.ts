/** Makes a field as high as its text, while it still fits the window. */
export function autoResizeTextarea(field: HTMLTextAreaElement | null | undefined): void {
  if (!field || getComputedStyle(field).writingMode.startsWith("vertical")) return;
  const { offsetHeight, clientHeight } = field;
  if (offsetHeight >= window.innerHeight) return;
  field.style.height = field.value ? `${field.scrollHeight + offsetHeight - clientHeight}px` : "";
}
