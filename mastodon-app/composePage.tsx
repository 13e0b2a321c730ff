import "./styles/base.css";
import { render } from "preact";
import { ComposeWindowApp } from "./compose/ComposeWindowApp.tsx";
import { openInNewTab } from "./core/accounts/switchAccount.ts";
import { initLang } from "./core/i18n/activateLang.ts";
import { IconSpriteProvider } from "./core/kit/icons/IconSpriteProvider.tsx";
import { HashRouter } from "./core/kit/links/router.tsx";
import { showLoginNotices } from "./core/notifications/showLoginNotices.ts";
import { applyAppearance } from "./core/start/appearance.ts";
import { holdLateStyles } from "./core/start/holdLateStyles.ts";
import { ignoreForeignPresses } from "./core/start/ignoreForeignPresses.ts";
import { keepEffectsRunning } from "./core/start/keepEffectsRunning.ts";
import { keepTypedFields } from "./core/start/keepTypedFields.ts";
import { reflectSettings } from "./core/start/reflectSettings.ts";
import { replaceAlert } from "./core/start/replaceAlert.ts";
import { resumePictures } from "./core/start/resumePictures.ts";
import { setupStandaloneViewport } from "./core/start/standaloneViewport.ts";
import { getCurrentAccount } from "./core/storage/accounts.ts";
import { takeUpTab } from "./core/storage/tabCopy.ts";
import { attempt } from "./core/util/attempt.ts";
import { noteFirstPosts } from "./core/util/firstPosts.ts";

/** This window has no other pages: what the posts above the text lead to opens beside it. */
function openBeside(event: MouseEvent): void {
  const link = event.target instanceof Element ? event.target.closest(".compose-preview a") : null;
  if (!link) return;
  event.stopPropagation();
  const account = getCurrentAccount();
  const address = link.getAttribute("href");
  if (!account || !address || link.matches("[target=_blank]")) return;
  event.preventDefault();
  openInNewTab(account, address.startsWith("#") ? address : `#/${address}`);
}

async function start(root: HTMLElement): Promise<void> {
  keepEffectsRunning();
  holdLateStyles();
  keepTypedFields();
  resumePictures();
  takeUpTab();
  replaceAlert();
  applyAppearance();
  reflectSettings();
  showLoginNotices();
  document.addEventListener("click", openBeside, { capture: true });
  // What goes wrong here is read there, where the tools are open.
  attempt(() => {
    if (window.opener?.console) globalThis.console = window.opener.console;
  });
  if (!("Segmenter" in Intl)) await import("@formatjs/intl-segmenter/polyfill.js").catch(() => {});
  await initLang();
  setupStandaloneViewport();
  render(
    <HashRouter>
      <IconSpriteProvider>
        <ComposeWindowApp />
      </IconSpriteProvider>
    </HashRouter>,
    root,
  );
  // This window has none to wait for.
  noteFirstPosts();
}

ignoreForeignPresses();
const root = document.getElementById("app-standalone");
if (root) void start(root);
