const hasFiles = ({ dataTransfer }: DragEvent) => dataTransfer?.types.includes("Files") ?? false;
const FIELDS = "textarea, [contenteditable]";

export interface FileDropOptions {
  onFiles: (files: File[]) => void;
  /** Whether files are held where they are taken. */
  onDragStateChange?: (isDragging: boolean) => void;
  /** Anywhere in the window, unless given. */
  isTakenAt?: (place: Node) => boolean;
}

/**
 * Takes files also beside the field that they are meant for: there the browser would open them and leave the page.
 * Returns what ends that.
 */
export function listenFileDrops({ onFiles, onDragStateChange, isTakenAt }: FileDropOptions): () => void {
  const ended = new AbortController();
  // Before the field, which would look for text in them.
  const options = { capture: true, signal: ended.signal };
  /** Browsers also call a picture of the page a file. Whoever moves one a little by accident doesn't mean to send it. */
  let isFromPage = false;
  for (const type of ["dragstart", "dragend"]) {
    window.addEventListener(
      type,
      () => {
        isFromPage = type === "dragstart";
      },
      options,
    );
  }

  const isMeant = (event: DragEvent) =>
    !isFromPage || event.composedPath().some((place) => place instanceof Element && place.matches(FIELDS));
  const isTaken = (event: DragEvent) =>
    hasFiles(event) && isMeant(event) && event.target instanceof Node && (isTakenAt?.(event.target) ?? true);

  function handleDragOver(event: DragEvent): void {
    if (!hasFiles(event)) return;
    const isHere = isTaken(event);
    if (isHere) event.preventDefault();
    onDragStateChange?.(isHere);
  }
  window.addEventListener("dragenter", handleDragOver, options);
  window.addEventListener("dragover", handleDragOver, options);
  window.addEventListener(
    "dragleave",
    ({ relatedTarget }) => {
      if (!relatedTarget) onDragStateChange?.(false);
    },
    options,
  );
  window.addEventListener(
    "drop",
    (event) => {
      onDragStateChange?.(false);
      if (!isTaken(event)) return;
      event.preventDefault();
      event.stopPropagation();
      onFiles([...(event.dataTransfer?.files ?? [])]);
    },
    options,
  );
  return () => ended.abort();
}
