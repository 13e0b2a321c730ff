import { i18nReady } from "../../../i18n/interfaceLanguage.ts";
import { getDesktopBridge } from "../../../services/desktop/desktopBridge.ts";

/** True when the shell's store had to be unlocked first: the page is then loading again. */
export async function desktopUnlockGate(reload = () => location.reload()): Promise<boolean> {
  const security = getDesktopBridge()?.security;
  if (!security) return false;
  const status = await security.getStatus().catch((error: unknown) => {
    console.error("[unlock] failed to query security status:", error);
  });
  if (status?.backend !== "password" || status.unlocked) return false;
  const [{ showUnlockScreen }] = await Promise.all([import("./DesktopUnlockScreen.tsx"), i18nReady]);
  await showUnlockScreen(status.needsSetup, security);
  reload();
  return true;
}
