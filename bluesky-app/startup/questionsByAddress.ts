import { onceShown } from "../core/pageLife/drawnAhead.ts";

/** In an address they ask for what its reader has to agree to first. */
const WISHES = ["force-logout", "reset-appview", "disable-plugins"];
const PAUSE_MS = 1000;

function untilKeysRest(): Promise<void> {
  return new Promise((resolve) => {
    const end = () => {
      window.removeEventListener("keydown", wait, true);
      resolve();
    };
    let timer = setTimeout(end, PAUSE_MS);
    const wait = () => {
      clearTimeout(timer);
      timer = setTimeout(end, PAUSE_MS);
    };
    window.addEventListener("keydown", wait, true);
  });
}

/**
 * Before the page asks about a wish in its address: somebody must see it, and the Enter that agrees must not be one of
 * several that were meant for the site from which the link has led here.
 */
export async function readyForQuestions({ search } = window.location): Promise<void> {
  if (!search) return;
  await new Promise<void>(onceShown);
  const query = new URLSearchParams(search);
  if (WISHES.some((name) => query.has(name))) await untilKeysRest();
}
