import { Signal, untrack } from "../core/signals.ts";
import { Poller } from "../core/utils.ts";
import type { Api } from "../network/api.ts";
import { pollWhileOpen } from "./notificationService.ts";

const POLL_INTERVAL_MS = 10_000;
/** By then the server has counted a conversation that was read here, or it holds something new. */
const OPTIMISTIC_READ_LIFETIME_MS = 30_000;

function lowerByOne($count: Signal.State<number>): void {
  const count = untrack(() => $count.get());
  if (count > 0) $count.set(count - 1);
}

/** Keeps the number of unread conversations, counting out at once those that are read here. */
export class ChatNotificationService {
  readonly api: Pick<Api, "getChatUnreadCounts">;
  readonly $numNotifications = new Signal.State(0);
  readonly $numUnreadRequestConvos = new Signal.State(0);
  readonly poller = new Poller(() => this.fetchNumNotifications(), POLL_INTERVAL_MS);
  /** Conversations read here and when, oldest first, until the server's total has dropped for them. */
  readonly _optimisticallyReadIds = new Map<string, number>();
  _lastServerTotal = 0;

  constructor(api: Pick<Api, "getChatUnreadCounts">) {
    this.api = api;
  }

  start(): () => void {
    return pollWhileOpen(this.poller);
  }

  async fetchNumNotifications(): Promise<void> {
    const startedAtMs = performance.now();
    const { unreadAcceptedConvos = 0, unreadRequestConvos = 0 } = await this.api.getChatUnreadCounts({
      includeGroupChats: true,
    });
    this.$numUnreadRequestConvos.set(unreadRequestConvos);
    const serverTotal = unreadAcceptedConvos + unreadRequestConvos;
    this.#forgetConfirmed(Math.max(0, this._lastServerTotal - serverTotal), startedAtMs);
    this._lastServerTotal = serverTotal;
    this.$numNotifications.set(Math.max(0, serverTotal - this._optimisticallyReadIds.size));
  }

  #forgetConfirmed(confirmed: number, pollStartedAtMs: number): void {
    let left = confirmed;
    for (const [convoId, readAtMs] of this._optimisticallyReadIds) {
      const isOld = pollStartedAtMs - readAtMs > OPTIMISTIC_READ_LIFETIME_MS;
      if (left <= 0 && !isOld) return;
      this._optimisticallyReadIds.delete(convoId);
      left--;
    }
  }

  /** For messages read as they came: a poll between the two has counted them, and the badge would stay until the next. */
  recount(): void {
    if (this.poller.isRunning && untrack(() => this.$numNotifications.get()) > 0) this.poller.restart();
  }

  markNotificationsAsReadForConvo(
    convoId: string,
    { isRequest = false }: { isRequest?: boolean } = {},
  ): void {
    if (this._optimisticallyReadIds.has(convoId)) return;
    this._optimisticallyReadIds.set(convoId, performance.now());
    lowerByOne(this.$numNotifications);
    if (isRequest) lowerByOne(this.$numUnreadRequestConvos);
  }
}
