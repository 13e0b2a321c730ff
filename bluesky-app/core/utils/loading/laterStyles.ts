import { waitForNetwork } from "../waiting/waiting.ts";

declare global {
  /** Fulfilled once the styles apply; a script of the page's head may have asked for them before the client's code came. */
  var laterStyles: Promise<void> | undefined;
}

const PATIENCE_MS = 5000;

function addLink(model: HTMLLinkElement): Promise<boolean> {
  const link = document.importNode(model);
  return new Promise((done) => {
    link.addEventListener("load", () => done(true));
    link.addEventListener("error", () => {
      link.remove();
      done(false);
    });
    document.head.append(link);
  });
}

async function addStyles(): Promise<void> {
  const template = document.getElementById("later-styles");
  const link = template instanceof HTMLTemplateElement && template.content.querySelector("link");
  while (link && !(await addLink(link))) await waitForNetwork();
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
