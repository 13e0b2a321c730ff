import { waitForNetwork } from "../utils/waiting/waiting.ts";
import { fetchFile } from "./fetchFile.ts";

declare global {
  /** Fulfilled once the styles apply; a script of the page's head may have asked for them before the client's code came. */
  var laterStyles: Promise<void> | undefined;
}

const PATIENCE_MS = 5000;

/** As long as a linked style sheet is on its way Safari draws nothing new on the whole page. */
async function addStyles(): Promise<void> {
  const template = document.getElementById("later-styles");
  const link = template instanceof HTMLTemplateElement && template.content.querySelector("link");
  if (!link) return;
  let file = await fetchFile(link.href);
  while (!file) {
    await waitForNetwork();
    file = await fetchFile(link.href);
  }
  const styles = document.createElement("style");
  styles.textContent = new TextDecoder().decode(file);
  document.head.append(styles);
}

/** The styles that the home page's first posts do without. */
export function addLaterStyles(): Promise<void> {
  // An element with that id would be a member of the window, too, and plugins choose ids.
  if (!(globalThis.laterStyles instanceof Promise)) globalThis.laterStyles = addStyles();
  return globalThis.laterStyles;
}

/** For what opens before its styles are there; better plain than never. */
export async function waitForLaterStyles(): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const patience = new Promise<void>((done) => {
    timer = setTimeout(done, PATIENCE_MS);
  });
  await Promise.race([addLaterStyles(), patience]);
  clearTimeout(timer);
}
