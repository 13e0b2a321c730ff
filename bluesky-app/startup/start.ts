import { fetchFile } from "../core/loading/fetchFile.ts";
import { addLaterStyles } from "../core/loading/laterStyles.ts";
import { loadUntilBack } from "../core/utils/waiting/untilBack.ts";
import { waitForFirstScreen } from "../views/layout/firstScreen.ts";
import "./pageState.ts";
import { recoverStart } from "./recoverStart.ts";

interface AppModule {
  main: () => Promise<void>;
}

const LINK_PATIENCE_MS = 1000;

let announceAllModules = (): void => {};

function fail(): void {
  globalThis.hasErrored = true;
  globalThis.showErrorState();
  recoverStart();
}

/** A link whose file can't be fetched would bar the module from the page until its next reload. */
async function preloadModule(link: HTMLLinkElement): Promise<void> {
  if (!(await fetchFile(link.href))) return;
  await new Promise((done) => {
    link.addEventListener("load", done, { once: true });
    link.addEventListener("error", done, { once: true });
    // Not every browser tells.
    setTimeout(done, LINK_PATIENCE_MS);
    document.head.append(link);
  });
}

/** The page holds links that preload the modules of all screens but the first. */
async function preloadLaterModules(): Promise<void> {
  const template = document.getElementById("later-modules");
  const links = template instanceof HTMLTemplateElement ? template.content.querySelectorAll("link") : [];
  await Promise.all([...links].map(preloadModule));
  globalThis.hasAllModules = true;
  announceAllModules();
}

/** The first posts need the line and the browser's time more than screens that nobody has opened. */
async function loadTheRest(): Promise<void> {
  await waitForFirstScreen();
  void addLaterStyles();
  void preloadLaterModules();
}

export async function startApp(loadApp: () => Promise<AppModule> = () => import("../app.ts")): Promise<void> {
  const isHome = window.location.pathname === "/";
  globalThis.hasAllModules = false;
  globalThis.allModules = new Promise((done) => {
    announceAllModules = done;
  });
  // Any other address needs one of those screens at once.
  if (!isHome) void preloadLaterModules();
  let app: AppModule;
  try {
    app = await loadUntilBack(loadApp);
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
