import { postToShell } from "../core/page/nativeBridge.ts";

/** Tells the host's shell that the page has finished loading, so that it can end its refresh sign. */
export function dispatchNativeRefreshEnded(): void {
  postToShell("appHandler", { type: "refresh-ended" });
}
