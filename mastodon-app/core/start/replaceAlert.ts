import { showToastNotice } from "../kit/toasts/showToastNotice.ts";

declare global {
  var __nativeAlert: typeof alert | undefined;
}

const describe = (message: unknown) => {
  if (typeof message === "string") return message;
  return message instanceof Error ? message.message : JSON.stringify(message);
};

/** Messages of the client appear as toasts, which hold up nothing. */
export function replaceAlert(): void {
  globalThis.__nativeAlert ??= window.alert.bind(window);
  window.alert = (message?: unknown) => {
    showToastNotice({
      text: describe(message),
      className: "alert",
      gravity: "top",
      position: "center",
      duration: 10_000,
      offset: { y: 48, x: 0 },
      onClick: (toast) => toast.hideToast(),
    });
  };
}
