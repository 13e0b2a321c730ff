import "./ui/tokens.css";
import "./ui/base.css";
import "./shell/start/showStartFailure.css";
import "./i18n/interfaceLanguage.ts";
import { goOnAfterLeaving } from "./services/util/leftPage.ts";
import { holdLateStyles } from "./shell/start/holdLateStyles.ts";
import { readAhead } from "./shell/start/readAhead.ts";
import { resumePictures } from "./shell/start/resumePictures.ts";
import { resumePlace } from "./shell/start/resumePlace.ts";
import { desktopUnlockGate } from "./shell/start/unlock/desktopUnlockGate.ts";
import { followViewportHeight } from "./shell/start/viewportHeight.ts";

async function bootstrap(): Promise<void> {
  holdLateStyles();
  resumePictures();
  resumePlace();
  readAhead();
  followViewportHeight();
  if (await desktopUnlockGate()) return;
  const { startSession } = await goOnAfterLeaving(() => import("./shell/start/startSession.ts"));
  startSession();
  const { startApplication } = await goOnAfterLeaving(() => import("./shell/start/startApplication.tsx"));
  await startApplication();
}

bootstrap().catch((error: unknown) => {
  console.error("[main] failed to bootstrap application:", error);
  globalThis.showStartFailure?.();
});
