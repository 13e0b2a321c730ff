import "./ui/tokens.css";
import "./ui/base.css";
import "./i18n/interfaceLanguage.ts";
import { readAhead } from "./shell/start/readAhead.ts";
import { showStartFailure } from "./shell/start/showStartFailure.ts";
import { desktopUnlockGate } from "./shell/start/unlock/desktopUnlockGate.ts";
import { followViewportHeight } from "./shell/start/viewportHeight.ts";

async function bootstrap(): Promise<void> {
  if (await desktopUnlockGate()) return;
  const { startSession } = await import("./shell/start/startSession.ts");
  startSession();
  const { startApplication } = await import("./shell/start/startApplication.tsx");
  await startApplication();
}

readAhead();
followViewportHeight();
bootstrap().catch((error: unknown) => {
  console.error("[main] failed to bootstrap application:", error);
  showStartFailure();
});
