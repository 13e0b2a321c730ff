/*
 * Loads the relay list that the account has published, lets the user add and remove relays, and
 * saves the result in one of two ways. Without `onComplete` each change goes from `changeRelays`
 * through `saveLive` to the relays at once; with it, changes stay on the page until the button
 * runs `handleSave`. What is sent is a difference between the shown and the published list, not
 * just a whole list, so that changes made on other devices can be kept. Live saves may overlap,
 * and they share `savingCount` and `newest` to agree on the outcome.
 */
import { Plus, Server, X } from "lucide-react";
import { type FormEvent, useEffect, useId, useRef, useState } from "react";
import { EXAMPLE_RELAY_KEY } from "../../i18n/chosenKeys.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { toast } from "../../providers/toast.ts";
import { DEFAULT_DM_RELAYS } from "../../services/constants/urls.ts";
import { untilOnline } from "../../services/util/untilOnline.ts";
import { normalizeUrl } from "../../services/util/url.ts";
import { isWebsocketUrl, simplifyUrl } from "../../services/util/urlTests.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Input } from "../../ui/controls/TextFields.tsx";
import { RelayIcon } from "../../ui/images/RelayIcon.tsx";
import { Spinner } from "../../ui/Spinner.tsx";
import { dmService, encryptionKeyService } from "../services.ts";
import { changeDmRelays, type DmRelayChange, loadDmRelays } from "./dmRelayList.ts";
import "./DmRelaysSetup.css";

/** When no relay has answered. */
const ASK_AGAIN_MS = 15_000;

interface DmRelaysSetupProps {
  /** Runs once the list is saved. Without it every change is saved at once. */
  onComplete?: () => Promise<void>;
}

interface RelayLists {
  shown: string[];
  /** What the account has published. */
  published: string[];
}

/**
 * With A and C shown and A and B published, C is added and B removed.
 */
const findDifference = ({ shown, published }: RelayLists): DmRelayChange => ({
  added: shown.filter((url) => !published.includes(url)),
  removed: published.filter((url) => !shown.includes(url)),
});

/** Chooses the relays on which the account gets its messages. */
export function DmRelaysSetup({ onComplete }: DmRelaysSetupProps) {
  const t = useMessages();
  const nostr = useNostr();
  const { pubkey, signer } = nostr;
  const [lists, setLists] = useState<RelayLists>();
  const [isUnanswered, setIsUnanswered] = useState(false);
  const [isSaving, setIsSaving] = useState(false);
  // A ref, as each save must see the count of this moment and not that of the render in which it
  // began.
  const savingCount = useRef(0);
  /** As the last change has left it: one may wait for its signature longer than the next. */
  const newest = useRef<string[]>([]);
  const isLive = onComplete === undefined;

  useEffect(() => {
    if (!pubkey) return;
    const ended = new AbortController();
    const { signal } = ended;
    setLists(undefined);
    setIsUnanswered(false);
    // What is there must be known first: a list that is begun anew would replace it.
    async function load(owner: string): Promise<void> {
      while (!signal.aborted) {
        // A failure and an answer of undefined both lead to another attempt. An empty list is
        // truthy, so it counts as an answer and ends the loop.
        const published = await loadDmRelays(owner).catch(() => undefined);
        if (signal.aborted) return;
        if (published) return setLists({ shown: published, published });
        setIsUnanswered(true);
        await untilOnline(ASK_AGAIN_MS, signal);
      }
    }
    void load(pubkey);
    // On a change of account or an unmount this ends the loop, and an answer that still comes for
    // the former account is dropped.
    return () => ended.abort();
  }, [pubkey]);

  async function saveLive(change: DmRelayChange, shown: string[]) {
    // Taken before the first wait, so that the later checks refer to the account for which the
    // change was made.
    const isStillCurrent = nostr.followAccount();
    savingCount.current += 1;
    try {
      // Stored before the announcement is awaited. A save whose announcement ends late then finds
      // the result of a later change here, not its own older one.
      newest.current = await changeDmRelays(nostr, change, shown);
      // Who writes to the account looks for its key on the new relays too.
      if (pubkey && signer && isStillCurrent()) {
        await encryptionKeyService.repeatEncryptionKeyAnnouncement(signer, pubkey);
      }
      return isStillCurrent();
    } finally {
      // Counts down after a failure too; otherwise the count would never reach zero again and the
      // message service would not be restarted.
      savingCount.current -= 1;
      // Listens on the new relays, once for several quick changes.
      if (savingCount.current === 0 && isStillCurrent()) {
        dmService
          .reinit()
          .catch((error: unknown) => console.error("Failed to initialize DM service:", error));
      }
    }
  }

  async function changeRelays(change: DmRelayChange) {
    if (!lists) return;
    const shown = [...lists.shown.filter((url) => !change.removed.includes(url)), ...change.added];
    // A live list keeps at least one relay. During the setup it may become empty, but then the
    // save button is disabled.
    if (isLive && shown.length === 0) {
      toast.error(t("Please add at least one relay"));
      return;
    }
    // The page shows the change before it is saved. If saving fails the change stays on view,
    // still differs from `published`, and so goes out again with the next one.
    setLists({ ...lists, shown });
    if (!isLive) return;
    try {
      // With what was only suggested so far, and what an earlier change could not save.
      const unsaved = findDifference({ ...lists, shown });
      // `change.removed` is needed besides the difference: with A published, B may be added and
      // removed again while the first save still runs. B is then in neither list, the difference
      // is empty, and only the change itself says that B must go.
      const isSaved = await saveLive(
        { added: unsaved.added, removed: [...unsaved.removed, ...change.removed] },
        shown,
      );
      if (!isSaved) return;
      const published = newest.current;
      // The last of several quick changes brings what other devices have done.
      const isLast = savingCount.current === 0;
      // While another save runs the page keeps what it shows, since `published` may lack that
      // pending change. The count has already been lowered by this save, so zero means that no
      // other is left.
      setLists((current) => current && { shown: isLast ? published : current.shown, published });
    } catch (error) {
      console.error("[DM setup] relays could not be saved:", error);
      toast.error(t("Failed to save DM relays"));
    }
  }

  async function handleSave() {
    if (!lists || !onComplete) return;
    setIsSaving(true);
    try {
      // Sends all the changes made since loading in one go. `onComplete` runs only after this has
      // succeeded.
      await changeDmRelays(nostr, findDifference(lists), lists.shown);
      toast.success(t("DM relays saved"));
      await onComplete();
    } catch (error) {
      console.error("[DM setup] relays could not be saved:", error);
      toast.error(t("Failed to save DM relays"));
    } finally {
      setIsSaving(false);
    }
  }

  if (!lists) {
    return (
      <div className="dm-relays dm-relays-loading">
        <Spinner />
        {isUnanswered && <p role="status">{t("No relay answered")}</p>}
      </div>
    );
  }
  // A default relay that is removed from the list turns up here again.
  const suggestions = DEFAULT_DM_RELAYS.filter((url) => !lists.shown.includes(url));
  return (
    <section className="dm-relays">
      <header>
        <h2>{t("Configure DM Relays")}</h2>
        <p>
          {t("Select relays to use for direct messages. These relays will receive your encrypted messages.")}
        </p>
      </header>
      <h3>{t("Your DM Relays")}</h3>
      {lists.shown.length === 0 && <p className="dm-relays-none">{t("No relays configured")}</p>}
      <ul className="dm-relays-list">
        {lists.shown.map((url) => (
          <li key={url}>
            <RelayIcon url={url} />
            <span dir="ltr">{url}</span>
            <Button
              variant="ghost"
              size="icon"
              aria-label={`${t("Remove")} ${url}`}
              onClick={() => changeRelays({ added: [], removed: [url] })}
            >
              <X aria-hidden />
            </Button>
          </li>
        ))}
      </ul>
      <RelayInput known={lists.shown} onAdd={(url) => changeRelays({ added: [url], removed: [] })} />
      {suggestions.length > 0 && (
        <>
          <h3>{t("Suggested Relays")}</h3>
          <div className="dm-relays-suggestions">
            {suggestions.map((url) => (
              <Button
                key={url}
                variant="secondary"
                size="sm"
                onClick={() => changeRelays({ added: [url], removed: [] })}
              >
                <Plus aria-hidden />
                <span dir="ltr">{simplifyUrl(url)}</span>
              </Button>
            ))}
          </div>
        </>
      )}
      {!isLive && (
        <Button
          size="lg"
          className="dm-relays-save"
          disabled={isSaving || lists.shown.length === 0}
          aria-busy={isSaving}
          onClick={handleSave}
        >
          {isSaving ? <Spinner /> : <Server aria-hidden />}
          {t(isSaving ? "Saving..." : "Save and Continue")}
        </Button>
      )}
    </section>
  );
}

/**
 * Takes an address from the user and hands it on only if it is a websocket address that is not in
 * `known`. The error is kept as a message key and translated when it is shown.
 */
function RelayInput({ known, onAdd }: { known: string[]; onAdd: (url: string) => void }) {
  const t = useMessages();
  const errorId = useId();
  const [text, setText] = useState("");
  const [error, setError] = useState<string>();

  function handleSubmit(event: FormEvent) {
    event.preventDefault();
    if (!text.trim()) return;
    // Normalized before the checks, so that the comparison with `known` and the list itself use
    // the same form.
    const url = normalizeUrl(text);
    if (!isWebsocketUrl(url)) return setError("Invalid relay URL");
    if (known.includes(url)) return setError("Relay already exists");
    // Cleared only once the address is accepted; after an error the text stays, to be corrected.
    setText("");
    setError(undefined);
    onAdd(url);
  }
  return (
    <form className="dm-relays-form" onSubmit={handleSubmit}>
      <Input
        value={text}
        dir="ltr"
        placeholder={t(EXAMPLE_RELAY_KEY)}
        aria-label={t(EXAMPLE_RELAY_KEY)}
        aria-invalid={error !== undefined}
        aria-describedby={error && errorId}
        onChange={({ target }) => {
          setText(target.value);
          setError(undefined);
        }}
      />
      <Button type="submit" variant="secondary">
        {t("Add")}
      </Button>
      {error && (
        <p id={errorId} role="alert">
          {t(error)}
        </p>
      )}
    </form>
  );
}
