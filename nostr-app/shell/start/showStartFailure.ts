declare global {
  /** For a start that has failed before anything could be drawn. */
  var showStartFailure: (() => void) | undefined;
}

/** Needs neither the client's other code nor its texts. */
function showFailure(): void {
  const text = document.createElement("h1");
  text.textContent = "Oops, something went wrong.";
  const button = document.createElement("button");
  button.type = "button";
  button.className = "button button-default button-size-default";
  button.textContent = "Reload Page";
  button.onclick = () => location.reload();
  const box = document.createElement("div");
  box.className = "start-failure";
  box.append(text, button);
  document.getElementById("root")?.replaceChildren(box);
  globalThis.lastScreen?.host.remove();
}

/** Stands in the page itself: the client's own script can't tell that it has not come, or not whole. */
export function watchStart(): void {
  globalThis.showStartFailure = showFailure;
  const handleError = ({ target }: Event) => {
    const isBeforeStart = document.querySelector("#root:empty") !== null;
    if (isBeforeStart && target instanceof HTMLScriptElement) showFailure();
  };
  window.addEventListener("error", handleError, { capture: true });
}
