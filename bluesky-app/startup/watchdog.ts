import { onceShown } from "../core/pageLife/drawnAhead.ts";
import { getAppRoot } from "./pageState.ts";
import { recoverStart } from "./recoverStart.ts";

const LOADING_STATE_AFTER_MS = 1000;
const ERROR_STATE_AFTER_MS = 10_000;

function showLoadingState(): void {
  const spinner = document.createElement("div");
  spinner.className = "startup-spinner";
  spinner.role = "status";
  spinner.ariaLabel = "Loading";
  const frame = document.createElement("div");
  frame.className = "startup-state";
  frame.append(spinner);
  getAppRoot().replaceChildren(frame);
}

function showErrorState(): void {
  const text = document.createElement("p");
  text.textContent = "There was an error loading the app.";
  const button = document.createElement("button");
  button.type = "button";
  button.className = "startup-retry";
  button.textContent = "Try again";
  button.addEventListener("click", () => window.location.reload());
  const frame = document.createElement("div");
  frame.className = "startup-state";
  frame.role = "alert";
  frame.append(text, button);
  getAppRoot().replaceChildren(frame);
}

/** Once the client is mounted, its own frame shows that it waits, however long its first page takes. */
function isClientMounted(): boolean {
  const root = getAppRoot();
  return root.hasChildNodes() && !root.querySelector(":scope > .startup-state");
}

/** Says so on the page when the client takes long to start, or does not start at all. */
export function armWatchdog(): void {
  globalThis.hasLoaded = false;
  globalThis.hasErrored = false;
  globalThis.showLoadingState = showLoadingState;
  globalThis.showErrorState = showErrorState;

  // The script that starts the client can't tell of its own loss.
  const onError = ({ target }: Event) => {
    if (!(target instanceof Element && target.id === "start")) return;
    globalThis.hasErrored = true;
    showErrorState();
    recoverStart();
  };
  document.addEventListener("error", onError, { capture: true });

  const showAfter = (delayMs: number, show: () => void) =>
    setTimeout(() => {
      if (!globalThis.hasLoaded && !globalThis.hasErrored && !isClientMounted()) show();
    }, delayMs);
  onceShown(() => {
    showAfter(LOADING_STATE_AFTER_MS, showLoadingState);
    // The client may still come; then it takes the place of this message.
    showAfter(ERROR_STATE_AFTER_MS, showErrorState);
  });
}
