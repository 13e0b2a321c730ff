import { MastoHttpError } from "masto";
import { useEffect, useRef, useState } from "preact/hooks";
import { clientApi } from "../api/clients.ts";
import { RichText } from "../i18n/RichText.tsx";
import { type Message, msg, t } from "../i18n/t.ts";
import { Link } from "../kit/links/Link.tsx";
import {
  canPush,
  getPushSubscription,
  initPushSubscription,
  PushMismatchError,
  type PushPair,
  unsubscribePush,
} from "../notifications/push.ts";
import { opensElsewhere } from "../util/opensElsewhere.ts";

/** As the server calls them, with the name of the check box. */
const ALERTS: [type: string, name: string, label: Message][] = [
  ["mention", "mention", msg("Mentions")],
  ["favourite", "favourite", msg("Likes")],
  ["reblog", "reblog", msg("Boosts")],
  ["follow", "follow", msg("Follows")],
  ["follow_request", "followRequest", msg("Follow requests")],
  ["poll", "poll", msg("Polls")],
  ["update", "update", msg("Post edits")],
  ["status", "status", msg("New posts")],
];

const POLICIES: [value: string, label: Message][] = [
  ["all", msg("anyone")],
  ["followed", msg("people I follow")],
  ["follower", msg("followers")],
];

type State = "default" | "loading" | "error";

/** Applies the newest wishes, one after the other; what changed meanwhile is applied in one go afterwards. */
class WishKeeper {
  #isRunning = false;
  #next: (() => Promise<void>) | undefined;

  async run(work: () => Promise<void>): Promise<void> {
    this.#next = work;
    if (this.#isRunning) return;
    this.#isRunning = true;
    while (this.#next) {
      const current: () => Promise<void> = this.#next;
      this.#next = undefined;
      await current();
    }
    this.#isRunning = false;
  }
}

interface Choice {
  isAllowed: boolean;
  policy: string;
  /** By the server's names */
  alerts: Readonly<Record<string, boolean>>;
}

const readChoice = ({ subscription, backendSubscription }: PushPair): Choice => {
  const alerts = new Map(Object.entries(backendSubscription?.alerts ?? {}));
  return {
    isAllowed: Boolean(subscription),
    policy: backendSubscription?.policy ?? "all",
    alerts: Object.fromEntries(
      ALERTS.map(([type, name]) => [type, (alerts.get(type) ?? alerts.get(name)) === true]),
    ),
  };
};

/** Notifications while the client is closed: from whom, and of what. */
export function PushNotificationsSection({ onClose }: { onClose?: () => void }) {
  const [state, setState] = useState<State>("loading");
  const [needsLogin, setNeedsLogin] = useState(false);
  const [attempt, setAttempt] = useState(0);
  const [choice, setChoice] = useState<Choice>({ isAllowed: false, policy: "all", alerts: {} });
  /** The same at the moment of a press, before anything is drawn */
  const newest = useRef(choice);
  const knownPolicy = useRef<string>();
  const keeper = useRef(new WishKeeper()).current;

  function show(change: Partial<Choice>) {
    newest.current = { ...newest.current, ...change };
    setChoice(newest.current);
  }

  useEffect(() => {
    if (!canPush()) return;
    let isShown = true;
    const retry = () => setAttempt((now) => now + 1);
    setState("loading");
    getPushSubscription().then(
      (pair) => {
        if (!isShown) return;
        const policy = pair?.backendSubscription?.policy ?? "all";
        if (pair?.backendSubscription && policy !== "none") {
          knownPolicy.current = policy;
          show(readChoice(pair));
        }
        setState("default");
      },
      (error: unknown) => {
        if (!isShown) return;
        // The login lacks the right to it.
        if (error instanceof MastoHttpError && error.statusCode === 403) setNeedsLogin(true);
        else alert(error);
        // After a mismatch the next change makes a new pair; after any other failure nobody knows what holds.
        const isKnown = error instanceof PushMismatchError;
        setState(isKnown ? "default" : "error");
        if (!isKnown) addEventListener("online", retry, { once: true });
      },
    );
    return () => {
      isShown = false;
      removeEventListener("online", retry);
    };
  }, [attempt]);

  async function apply({ isAllowed, policy, alerts }: Choice) {
    const wanted = Object.entries(alerts).filter(([, isWanted]) => isWanted);
    if (!isAllowed || wanted.length === 0) {
      await unsubscribePush().catch(() => alert(t("Failed to remove subscription. Please try again.")));
      return;
    }
    try {
      if (knownPolicy.current && policy !== knownPolicy.current) await unsubscribePush();
      await initPushSubscription({ policy, alerts: Object.fromEntries(wanted) });
    } catch (error) {
      console.error("[push]", error);
      alert(t("Failed to update subscription. Please try again."));
    }
  }

  /** What is pressed now holds, whatever the form shows by the time it is sent, and also when it is closed at once. */
  function choose(change: Partial<Choice>) {
    show(change);
    const chosen = newest.current;
    void keeper.run(() => apply(chosen));
  }

  async function handleAllow({ currentTarget }: { currentTarget: HTMLInputElement }) {
    if (!currentTarget.checked) {
      choose({ isAllowed: false });
      return;
    }
    const permission = await Notification.requestPermission();
    // Refused, nothing changes here that would draw the switch as it was.
    currentTarget.checked = permission === "granted";
    choose({ isAllowed: permission === "granted" });
    if (permission === "denied") {
      alert(t("Push notifications are blocked. Please enable them in your browser settings."));
    }
  }

  if (!canPush()) return null;
  const isBusy = state !== "default" || needsLogin;
  const { isAllowed, policy, alerts } = choice;
  return (
    <form class="push-notifications">
      <h3>{t("Push Notifications (beta)")}</h3>
      <section>
        <p class="setting">
          <label>
            <input
              type="checkbox"
              class="switch"
              name="policy-allow"
              checked={isAllowed}
              disabled={isBusy}
              onChange={handleAllow}
            />{" "}
            {t("Allow from")}
          </label>{" "}
          <select
            name="policy"
            aria-label={t("Allow from")}
            disabled={isBusy || !isAllowed}
            value={policy}
            onChange={({ currentTarget }) => choose({ policy: currentTarget.value })}
          >
            {POLICIES.map(([value, label]) => (
              <option key={value} value={value} selected={value === policy}>
                {t(label)}
              </option>
            ))}
          </select>
        </p>
        <div class="setting-choices" hidden={!isAllowed}>
          {ALERTS.map(([type, name, label]) => (
            <label key={name}>
              <input
                type="checkbox"
                name={name}
                checked={alerts[type] ?? false}
                disabled={isBusy}
                onChange={({ currentTarget }) =>
                  choose({ alerts: { ...newest.current.alerts, [type]: currentTarget.checked } })
                }
              />{" "}
              {t(label)}
            </label>
          ))}
        </div>
        {needsLogin && (
          <p class="setting-note">
            <RichText
              text="Push permission was not granted since your last login. You'll need to <0><1>log in</1> again to grant push permission</0>."
              components={[
                <Link
                  key="0"
                  to={`/login?instance=${encodeURIComponent(clientApi().instance)}`}
                  class="text-link"
                  onClick={(event) => opensElsewhere(event) || onClose?.()}
                />,
                <b key="1" />,
              ]}
            />
          </p>
        )}
      </section>
      <p class="setting-note">
        <small>
          <RichText
            text="NOTE: Push notifications only work for <0>one account</0>."
            components={[<b key="0" />]}
          />
        </small>
      </p>
    </form>
  );
}
