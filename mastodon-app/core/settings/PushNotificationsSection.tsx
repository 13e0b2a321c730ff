import { useEffect, useRef, useState } from "preact/hooks";
import { clientApi } from "../api/clients.ts";
import { RichText } from "../i18n/RichText.tsx";
import { type Message, msg, t } from "../i18n/t.ts";
import { Link } from "../kit/links/Link.tsx";
import {
  getPushSubscription,
  initPushSubscription,
  isPushSupported,
  PushMismatchError,
  type PushWishes,
  unsubscribePush,
} from "../notifications/push.ts";

const CHANGE_DELAY_MS = 100;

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

function readForm(form: HTMLFormElement): { isAllowed: boolean; wishes: PushWishes; count: number } {
  const data = new FormData(form);
  const chosen = ALERTS.filter(([, name]) => data.has(name)).map(([type]) => [type, true]);
  return {
    isAllowed: data.has("policy-allow"),
    wishes: { policy: String(data.get("policy") ?? "all"), alerts: Object.fromEntries(chosen) },
    count: chosen.length,
  };
}

/** Notifications while the client is closed: from whom, and of what. */
export function PushNotificationsSection({ onClose }: { onClose?: () => void }) {
  const [state, setState] = useState<State>("loading");
  const [isAllowed, setAllowed] = useState(false);
  const [needsLogin, setNeedsLogin] = useState(false);
  const [attempt, setAttempt] = useState(0);
  const [known, setKnown] = useState<{ policy: string; alerts: Record<string, boolean> }>();
  const form = useRef<HTMLFormElement>(null);
  const keeper = useRef(new WishKeeper()).current;

  useEffect(() => {
    if (!isPushSupported()) return;
    let isShown = true;
    setState("loading");
    getPushSubscription().then(
      (pair) => {
        if (!isShown) return;
        const { alerts, policy } = pair?.backendSubscription ?? {};
        if (pair?.backendSubscription && policy !== "none") {
          setAllowed(Boolean(pair.subscription));
          const chosen = Object.entries(alerts ?? {}).map(([type, value]) => [type, value === true]);
          setKnown({ policy: policy ?? "all", alerts: Object.fromEntries(chosen) });
        }
        setState("default");
      },
      (error: unknown) => {
        if (!isShown) return;
        const message = error instanceof Error ? error.message : String(error);
        if (/outside.*authorized/i.test(message)) setNeedsLogin(true);
        else alert(error);
        // After a mismatch the next change makes a new pair; after any other failure nobody knows what holds.
        setState(error instanceof PushMismatchError ? "default" : "error");
      },
    );
    const retry = () => setAttempt((now) => now + 1);
    addEventListener("online", retry, { once: true });
    return () => {
      isShown = false;
      removeEventListener("online", retry);
    };
  }, [attempt]);

  async function apply() {
    if (!form.current) return;
    const { isAllowed: isWanted, wishes, count } = readForm(form.current);
    if (!isWanted || count === 0) {
      await unsubscribePush().catch(() => alert(t("Failed to remove subscription. Please try again.")));
      return;
    }
    try {
      if (known && wishes.policy !== known.policy) await unsubscribePush();
      await initPushSubscription(wishes);
    } catch (error) {
      console.error("[push]", error);
      alert(t("Failed to update subscription. Please try again."));
    }
  }

  async function handleAllow({ currentTarget }: { currentTarget: HTMLInputElement }) {
    if (!currentTarget.checked) {
      setAllowed(false);
      return;
    }
    const permission = await Notification.requestPermission();
    // Refused, nothing changes here that would draw the switch as it was.
    currentTarget.checked = permission === "granted";
    setAllowed(permission === "granted");
    if (permission === "denied") {
      alert(t("Push notifications are blocked. Please enable them in your browser settings."));
    }
  }

  if (!isPushSupported()) return null;
  const isBusy = state !== "default" || needsLogin;
  const isChosen = (type: string, name: string) => Boolean(known?.alerts[type] ?? known?.alerts[name]);
  return (
    <form
      ref={form}
      class="push-notifications"
      onChange={() => setTimeout(() => void keeper.run(apply), CHANGE_DELAY_MS)}
    >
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
            key={known?.policy}
            name="policy"
            aria-label={t("Allow from")}
            disabled={isBusy || !isAllowed}
            defaultValue={known?.policy}
          >
            {POLICIES.map(([value, label]) => (
              <option key={value} value={value} selected={value === known?.policy}>
                {t(label)}
              </option>
            ))}
          </select>
        </p>
        <div class="setting-choices" hidden={!isAllowed}>
          {ALERTS.map(([type, name, label]) => (
            <label key={`${name} ${isChosen(type, name)}`}>
              <input type="checkbox" name={name} defaultChecked={isChosen(type, name)} disabled={isBusy} />{" "}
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
                  onClick={onClose}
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
