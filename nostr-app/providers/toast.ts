import type { ExternalToast, toast as kitToast } from "sonner";

type Kit = Pick<typeof kitToast, "dismiss" | "error" | "info" | "loading" | "success" | "warning">;

const kit = Promise.withResolvers<Kit>();
/** The kit comes late, with the place where toasts appear, and then shows what was said before. */
export const provideToasts: (toast: Kit) => void = kit.resolve;

const first = Promise.withResolvers<void>();
/** From then on somebody waits for that place. */
export const firstToast = first.promise;

let lastId = 0;

const createToast =
  (kind: Exclude<keyof Kit, "dismiss">) =>
  (message: string, { id = `toast ${++lastId}`, ...options }: ExternalToast = {}): string | number => {
    first.resolve();
    void kit.promise.then((toast) => toast[kind](message, { ...options, id }));
    return id;
  };

/** Short messages above the page. Each gives an id, with which a later one takes its place. */
export const toast = {
  error: createToast("error"),
  info: createToast("info"),
  loading: createToast("loading"),
  success: createToast("success"),
  warning: createToast("warning"),
  dismiss: (id: string | number): void => void kit.promise.then((toast) => toast.dismiss(id)),
};
