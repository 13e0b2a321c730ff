import { buttonVariants } from "../../ui/controls/buttonVariants.ts";
import "./showStartFailure.css";

/** For a start that has failed before anything could be drawn. Needs neither the client's other code nor its texts. */
export function showStartFailure(): void {
  const text = document.createElement("h1");
  text.textContent = "Oops, something went wrong.";
  const button = document.createElement("button");
  button.type = "button";
  button.className = buttonVariants();
  button.textContent = "Reload Page";
  button.onclick = () => location.reload();
  const box = document.createElement("div");
  box.className = "start-failure";
  box.append(text, button);
  document.getElementById("root")?.replaceChildren(box);
  globalThis.lastScreen?.host.remove();
}
