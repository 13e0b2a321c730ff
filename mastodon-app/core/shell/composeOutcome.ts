import { type Message, msg, t } from "../i18n/t.ts";
import { showToastNotice, type ToastHandle } from "../kit/toasts/showToastNotice.ts";
import type { ComposeResult } from "../start/sheets.ts";
import { type PageLocation, states } from "../state/states.ts";

const DELAY_MS = 1000;
const TOAST_MS = 10_000;

const PUBLISHED: Record<"post" | "reply" | "edit", Message> = {
  post: msg("Post published. Check it out."),
  reply: msg("Reply posted. Check it out."),
  edit: msg("Post updated. Check it out."),
};
const SCHEDULED: typeof PUBLISHED = {
  post: msg("Post scheduled"),
  reply: msg("Reply scheduled"),
  edit: msg("Post updated. Check it out."),
};

export const describeOutcome = ({ type = "post", scheduledAt, lacksPoll }: ComposeResult): string =>
  lacksPoll ? t("Your server has left out the poll.") : t((scheduledAt ? SCHEDULED : PUBLISHED)[type]);

export interface Page {
  navigate: (path: string) => void;
  getLocation: () => PageLocation;
}

let delay: ReturnType<typeof setTimeout> | undefined;
let toast: ToastHandle | undefined;

/** Over the next post it would look like news about that one, and over any other sheet it would cover buttons. */
export function hideOutcome(): void {
  clearTimeout(delay);
  toast?.hideToast();
}

/** When a composer has sent something, the screens load again and a toast leads to the new post. */
export function tellOutcome(result: ComposeResult | undefined, { navigate, getLocation }: Page): void {
  if (!result?.newStatus) return;
  const { newStatus, instance, scheduledAt } = result;
  states.reloadStatusPage++;
  if (scheduledAt) states.reloadScheduledPosts++;
  hideOutcome();
  delay = setTimeout(() => {
    toast = showToastNotice({
      text: describeOutcome(result),
      duration: TOAST_MS,
      onClick() {
        hideOutcome();
        states.prevLocation = getLocation();
        if (scheduledAt) navigate("/sp");
        else navigate(`${instance ? `/${instance}` : ""}/s/${newStatus.id}`);
      },
    });
  }, DELAY_MS);
}
