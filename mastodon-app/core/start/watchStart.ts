import { reloadForCode } from "../util/missingCode.ts";

const retry = () => void reloadForCode();

function offerRetry(): void {
  const [navigation] = performance.getEntriesByType("navigation");
  // What got lost once may well come now, before anybody has read a word.
  if (!(navigation instanceof PerformanceNavigationTiming && navigation.type === "reload")) retry();
  addEventListener("online", retry);
  const message = Object.assign(document.createElement("div"), { className: "state", role: "alert" });
  const button = Object.assign(document.createElement("button"), { className: "btn", onclick: retry });
  button.append("Try again");
  message.append("Mirelo could not be loaded.", button);
  document.getElementById("app")?.replaceChildren(message);
}

/** When a script is lost that the client begins with, nothing else is there to say so; the languages neither. */
export function watchStart(): void {
  const onError = ({ target }: Event) => {
    if (target instanceof HTMLScriptElement && target.type === "module") offerRetry();
  };
  addEventListener("error", onError, { capture: true });
}
