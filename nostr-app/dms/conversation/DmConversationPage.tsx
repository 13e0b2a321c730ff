/*
 * Shows the private conversation with the person named by the page's parameter. The parameter is
 * first turned into a public key; an invalid one and a signed-out user each end in a small page of
 * their own. Otherwise the inner component is mounted under a key made of account, signer type and
 * peer. It holds the reply and the scroll request that link the composer to the message list, puts
 * a notice in the composer's place unless the peer is supported, and lays an overlay over both
 * while the encryption key is out of sync.
 */
import { Info, KeyRound, RefreshCw } from "lucide-react";
import { decode } from "nostr-tools/nip19";
import { type Ref, useCallback, useState } from "react";
import { UserAvatar } from "../../accounts/people/UserAvatar.tsx";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useFetchProfile } from "../../providers/hooks/useFetchProfile.ts";
import { useLookup } from "../../providers/hooks/useLookup.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { DmMessage } from "../../services/database/records.ts";
import { isValidPubkey } from "../../services/events/userIds.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Popover, PopoverContent, PopoverTrigger } from "../../ui/menus/Popover.tsx";
import { type PageHandle, usePrimaryPage } from "../../ui/navigation/PrimaryPageContext.ts";
import { useIsOnTop } from "../../ui/navigation/SecondaryPageContext.ts";
import { SecondaryPageLayout } from "../../ui/navigation/SecondaryPageLayout.tsx";
import { Spinner } from "../../ui/Spinner.tsx";
import { DmComposer } from "../composer/DmComposer.tsx";
import { getMessagePreview } from "../engine/messageRecords.ts";
import { dmService } from "../services.ts";
import { DmSignInPrompt } from "../setup/DmSignInPrompt.tsx";
import { DmMessageList, type ScrollToMessageRequest } from "./DmMessageList.tsx";
import { type SupportState, useDmSupport } from "./useDmSupport.ts";
import { useKeyOutOfSync } from "./useKeyOutOfSync.ts";
import { useReplyTo } from "./useReplyTo.ts";
import "./DmConversationPage.css";

/** Pages are addressed by npub; a public key is taken as it is. */
function readPeer(parameter: string): string {
  if (!parameter.startsWith("npub")) return parameter;
  try {
    const { type, data } = decode(parameter);
    // Checking the type also narrows data to a string, since other NIP-19 types can decode to
    // objects.
    return type === "npub" ? data : parameter;
  } catch {
    // decode throws on a malformed npub, for instance one with a wrong checksum. The text goes
    // back unchanged and is left to isValidPubkey to judge, so a bad parameter doesn't break the
    // render.
    return parameter;
  }
}

interface DmConversationPageProps {
  /** An npub or a public key. */
  pubkey: string;
  index: number;
  ref: Ref<PageHandle>;
}

/** The private conversation with one person. */
export function DmConversationPage({ pubkey: parameter, index, ref }: DmConversationPageProps) {
  const t = useMessages();
  const { pubkey, account, isInitialized } = useNostr();
  const peer = readPeer(parameter);
  // The hooks of the conversation live in a child component, so these early returns can't change
  // the order in which hooks run.
  if (!isValidPubkey(peer)) {
    return (
      <SecondaryPageLayout ref={ref} index={index} title={t("Conversation")}>
        <p className="dm-conversation-invalid">{t("Invalid user")}</p>
      </SecondaryPageLayout>
    );
  }
  // A missing public key means signed out only once initialization is over. Until then the
  // conversation is mounted anyway, and its message list shows a spinner for want of a key.
  if (isInitialized && !pubkey) {
    return (
      <SecondaryPageLayout ref={ref} index={index} title={t("Conversation")}>
        <DmSignInPrompt />
      </SecondaryPageLayout>
    );
  }
  // What one account is about to answer must not go out as another's.
  const key = `${pubkey} ${account?.signerType} ${peer}`;
  // A changed key makes React mount a fresh Conversation, so its state, such as the scroll
  // request, starts over for another account, signer type or peer.
  return (
    <Conversation
      key={key}
      ref={ref}
      accountPubkey={pubkey ?? ""}
      peer={peer}
      userId={parameter}
      index={index}
    />
  );
}

interface ConversationProps {
  accountPubkey: string;
  peer: string;
  userId: string;
  index: number;
  ref: Ref<PageHandle>;
}

function Conversation({ accountPubkey, peer, userId, index, ref }: ConversationProps) {
  // The profile is looked up by the parameter as it came, while everything else here works with
  // the decoded key. Until the profile is there the page has no title.
  const { profile } = useFetchProfile(userId);
  const isOnTop = useIsOnTop(index);
  const support = useDmSupport(peer, isOnTop);
  // When true, the body becomes inert but stays mounted under the overlay. The overlay is a
  // sibling of the body, not a child, or its own button would be inert too.
  const isOutOfSync = useKeyOutOfSync();
  const [replyTo, setReplyTo] = useReplyTo(accountPubkey, peer, isOnTop);
  // Set by a click on the quoted message in the composer. It is not cleared after the jump: the
  // list reacts to a new object, not to a value being present.
  const [scrollRequest, setScrollRequest] = useState<ScrollToMessageRequest | null>(null);

  const handleReply = useCallback(
    (message: DmMessage) => {
      const { id, senderPubkey, decryptedRumor } = message;
      // Only a short preview of the message is kept for the quote, along with the id that a click
      // on the quote later jumps to.
      setReplyTo({ id, content: getMessagePreview(message), senderPubkey, tags: decryptedRumor.tags });
    },
    [setReplyTo],
  );
  // Serves both ways a reply ends: the user cancels it, or the message has been sent.
  const forgetReply = useCallback(() => setReplyTo(null), [setReplyTo]);

  return (
    <SecondaryPageLayout
      ref={ref}
      index={index}
      title={profile?.username}
      controls={<UserAvatar userId={peer} size="small" />}
      noScrollArea
    >
      <div className="dm-conversation">
        <div className="dm-conversation-body" inert={isOutOfSync}>
          <DmMessageList otherPubkey={peer} onReply={handleReply} scrollToMessageRequest={scrollRequest} />
          {support.state === "supported" ? (
            <DmComposer
              recipientPubkey={peer}
              replyTo={replyTo}
              onCancelReply={forgetReply}
              onReplyClick={() => replyTo && setScrollRequest({ id: replyTo.id, nonce: Date.now() })}
              onSent={forgetReply}
            />
          ) : (
            <SupportNotice state={support.state} onRefresh={() => void support.check(true)} />
          )}
        </div>
        {isOutOfSync && <KeyOverlay />}
      </div>
    </SecondaryPageLayout>
  );
}

/**
 * Each entry holds the label of the notice and the longer text of its popover. The keys must cover
 * the support states other than "supported" and "loading", or the lookup in SupportNotice no
 * longer passes the type check.
 */
const NOTICES = {
  no_relays: ["No DM relays", "This user has not set up DM relays yet."],
  no_answer: ["No relay answered", "Try again later or check your connection"],
  no_encryption_key: [
    "Encrypted DM unavailable",
    "This user's client does not support NIP-4e encrypted direct messages.",
  ],
} as const;

interface SupportNoticeProps {
  state: Exclude<SupportState, "supported">;
  onRefresh: () => void;
}

/** Stands where one would write, and says why one can't. */
function SupportNotice({ state, onRefresh }: SupportNoticeProps) {
  const t = useMessages();
  // Must come before the lookup below, because NOTICES has no entry for this state.
  if (state === "loading") {
    return (
      <div className="dm-conversation-notice" aria-busy>
        <Spinner />
      </div>
    );
  }
  const [title, explanation] = NOTICES[state];
  return (
    <div className="dm-conversation-notice">
      <Popover>
        <PopoverTrigger asChild>
          <button type="button" aria-label={t("Details")}>
            <Info aria-hidden />
            <span>{t(title)}</span>
          </button>
        </PopoverTrigger>
        <PopoverContent side="top" className="dm-conversation-explanation">
          {t(explanation)}
        </PopoverContent>
      </Popover>
      <Button variant="ghost" size="icon" aria-label={t("Refresh")} onClick={onRefresh}>
        <RefreshCw aria-hidden />
      </Button>
    </div>
  );
}

const KEY_TEXTS = {
  elsewhere: [
    "Encryption key out of sync",
    "Your DM encryption key was updated on another device or client. Sync it to continue this conversation.",
    "Sync encryption key",
  ],
  none: [
    "Enable Direct Messages",
    "Direct messages are end-to-end encrypted with a dedicated key pair, separate from your Nostr identity key. Only the public portion is published so others can send you encrypted messages.",
    "Continue",
  ],
} as const;

/** Covers the conversation while this device lacks the account's key, which may never have had one. */
function KeyOverlay() {
  const t = useMessages();
  const { pubkey } = useNostr();
  const { navigate } = usePrimaryPage();
  // This asks about the account's own key, not the peer's: the answer decides whether the user has
  // to fetch an existing key or set up a first one.
  const { value, isFetching } = useLookup(
    pubkey ?? undefined,
    (own) => dmService.checkDmSupport(own),
    ({ hasEncryptionKey }) => hasEncryptionKey,
  );
  // No answer counts as no key. With value undefined the lookup falls to "none" and offers to
  // enable messages; only a confirmed key leads to the text about syncing.
  const [title, explanation, action] = KEY_TEXTS[value?.hasEncryptionKey ? "elsewhere" : "none"];
  // Only a spinner shows while the lookup runs, so that the text for "none" doesn't flash up
  // before the answer is in.
  return (
    <div className="dm-out-of-sync" aria-busy={isFetching}>
      {isFetching ? (
        <Spinner />
      ) : (
        <section>
          <KeyRound aria-hidden />
          <h2>{t(title)}</h2>
          <p>{t(explanation)}</p>
          <Button size="lg" onClick={() => navigate("dms")}>
            {t(action)}
          </Button>
        </section>
      )}
    </div>
  );
}
