type Level = "error" | "warn";

declare global {
  /** Shows the values as one error entry, without writing to the console. */
  var logMessage: (...values: unknown[]) => void;
}

function describeError(error: { message?: unknown; stack?: unknown }): string {
  const message = String(error.message ?? "");
  const stack = String(error.stack ?? "");
  if (stack.includes(message)) return stack || message;
  return stack ? `${message}\n${stack}` : message;
}

function convertToText(value: unknown): string {
  try {
    return String(value);
  } catch {
    return "[value without a text]";
  }
}

/** Never throws: a `console.error` inside a catch block must not break the code that called it. */
function describe(value: unknown): string {
  try {
    if (typeof value === "string") return value;
    if (typeof value === "object" && value !== null) {
      const error: { message?: unknown; stack?: unknown } = value;
      if (error.message || error.stack) return describeError(error);
    }
    return JSON.stringify(value) ?? convertToText(value);
  } catch {
    return convertToText(value);
  }
}

function createOverlay(): HTMLElement {
  const overlay = document.createElement("div");
  overlay.id = "error-log";
  overlay.hidden = true;
  document.body.append(overlay);
  return overlay;
}

function addEntry(overlay: HTMLElement, level: Level, values: unknown[]): void {
  const text = document.createElement("span");
  text.textContent = values.map(describe).join(" ");
  const close = document.createElement("button");
  close.type = "button";
  close.ariaLabel = "Close";
  close.textContent = "✕";
  const entry = document.createElement("div");
  entry.dataset.level = level;
  entry.append(text, close);
  close.addEventListener("click", () => entry.remove());
  overlay.hidden = false;
  overlay.append(entry);
}

/** Shows errors and warnings on the page itself. Call it once a page. */
export function enableErrorLogs(): void {
  const overlay = createOverlay();
  globalThis.logMessage = (...values) => addEntry(overlay, "error", values);

  window.addEventListener("error", (event) => {
    // Others come from the browser or its extensions.
    if (!event.filename?.startsWith(window.location.origin)) return;
    addEntry(overlay, "error", [`${event.message} at ${event.filename}:${event.lineno}`]);
  });
  window.addEventListener("unhandledrejection", (event) => {
    addEntry(overlay, "error", [`Promise rejection: ${convertToText(event.reason)}`]);
  });

  for (const level of ["error", "warn"] as const) {
    const write = console[level];
    console[level] = (...values: unknown[]) => {
      addEntry(overlay, level, values);
      write.apply(console, values);
    };
  }
}
