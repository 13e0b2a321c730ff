import { waitForFirstScreen } from "./firstScreen.ts";
import { addLaterStyles } from "./laterStyles.ts";
import "./pageState.ts";

interface AppModule {
  main: () => Promise<void>;
}

function fail(): void {
  globalThis.hasErrored = true;
  globalThis.showErrorState();
}

/** A link whose file can't be fetched would bar the module from the page until its next reload. */
async function preloadModule(link: HTMLLinkElement): Promise<void> {
  try {
    const answer = await fetch(link.href);
    if (answer.ok) document.head.append(link);
  } catch {
    window.addEventListener("online", () => void preloadModule(link), { once: true });
  }
}

/** The page holds links that preload the modules of all screens but the first. */
function preloadLaterModules(): void {
  const template = document.getElementById("later-modules");
  if (!(template instanceof HTMLTemplateElement)) return;
  for (const link of template.content.querySelectorAll("link")) void preloadModule(link);
}

/** The first posts need the line and the browser's time more than screens that nobody has opened. */
async function loadTheRest(): Promise<void> {
  await waitForFirstScreen();
  void addLaterStyles();
  preloadLaterModules();
}

export async function startApp(loadApp: () => Promise<AppModule> = () => import("../app.ts")): Promise<void> {
  const isHome = window.location.pathname === "/";
  // Any other address needs one of those screens at once.
  if (!isHome) preloadLaterModules();
  let app: AppModule;
  try {
    app = await loadApp();
  } catch (error) {
    console.error("Error loading app module:", error);
    fail();
    return;
  }
  try {
    await app.main();
    globalThis.hasLoaded = true;
    if (isHome) void loadTheRest();
  } catch (error) {
    console.error("Error in main function:", error);
    fail();
  }
}
