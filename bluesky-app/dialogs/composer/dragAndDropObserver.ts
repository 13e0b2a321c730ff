export interface DragAndDropOptions {
  onDragStart?: () => void;
  onDragEnd?: () => void;
  onDrop?: (files: File[], event: DragEvent) => void;
}

const carriesFiles = (event: DragEvent): boolean => event.dataTransfer?.types.includes("Files") ?? false;

/** Reports files that are dragged over an element, or the whole window, and dropped on it. */
export class DragAndDropObserver {
  #options: DragAndDropOptions;
  #listeners = new AbortController();
  /** Entering a child comes before leaving its parent, so only the balance tells whether the drag is still here. */
  #enteredCount = 0;
  #isActive = false;

  constructor(rootEl: EventTarget | null | undefined, options: DragAndDropOptions = {}) {
    if (!rootEl) throw new Error("DragAndDropObserver requires rootEl");
    this.#options = options;
    const listen = (type: string, handle: (event: DragEvent) => void) => {
      const listener = (event: Event) => {
        if (event instanceof DragEvent) handle(event);
      };
      rootEl.addEventListener(type, listener, { signal: this.#listeners.signal });
    };
    listen("dragenter", (event) => this.#onDragEnter(event));
    listen("dragover", (event) => this.#onDragOver(event));
    listen("dragleave", (event) => this.#onDragLeave(event));
    listen("drop", (event) => this.#onDrop(event));
    listen("dragend", () => this.#reset());
  }

  disconnect(): void {
    this.#listeners.abort();
    this.#reset();
  }

  #onDragEnter(event: DragEvent): void {
    if (!carriesFiles(event)) return;
    this.#enteredCount += 1;
    if (this.#isActive) return;
    this.#isActive = true;
    this.#options.onDragStart?.();
  }

  #onDragOver(event: DragEvent): void {
    if (!event.dataTransfer || !carriesFiles(event)) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = "copy";
  }

  #onDragLeave(event: DragEvent): void {
    if (!event.relatedTarget) {
      this.#reset();
      return;
    }
    if (!carriesFiles(event)) return;
    this.#enteredCount = Math.max(0, this.#enteredCount - 1);
    if (this.#enteredCount === 0) this.#reset();
  }

  #onDrop(event: DragEvent): void {
    const files = [...(event.dataTransfer?.files ?? [])];
    this.#reset();
    if (files.length === 0) return;
    event.preventDefault();
    this.#options.onDrop?.(files, event);
  }

  #reset(): void {
    this.#enteredCount = 0;
    if (!this.#isActive) return;
    this.#isActive = false;
    this.#options.onDragEnd?.();
  }
}
