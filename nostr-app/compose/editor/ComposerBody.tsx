import type { NostrEvent } from "nostr-tools/core";
import { type Ref, useEffect, useEffectEvent, useImperativeHandle, useRef, useState } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { PostDraft, WrittenDraft } from "../../services/database/records.ts";
import { type AccountPointer, isSameAccount } from "../../services/settings/account.ts";
import type { Stuff } from "../../services/threads/stuff.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { mayBeForeign } from "../../ui/controls/foreignPresses.ts";
import { Spinner } from "../../ui/Spinner.tsx";
import { DraftsButton } from "../drafts/DraftsButton.tsx";
import { MentionsSelector } from "../options/MentionsSelector.tsx";
import { PollCreateForm } from "../options/PollCreateForm.tsx";
import { PostOptions } from "../options/PostOptions.tsx";
import { getParentRelayUrls, PostRelaySelector } from "../options/PostRelaySelector.tsx";
import { ProtectionSwitch } from "../options/ProtectionSwitch.tsx";
import { followTargets, getFirstTargets } from "../options/postTargets.ts";
import { ComposerTools } from "./ComposerTools.tsx";
import { type ComposerSettings, createSettings } from "./composerSettings.ts";
import { registerDraftAssets } from "./draftAssets.ts";
import { ParentPreview } from "./ParentPreview.tsx";
import { PostTextarea, type PostTextareaHandle } from "./PostTextarea.tsx";
import {
  canPostWithAccount,
  getPreviewPubkey,
  initialPostAsAccount,
  isAnonymousAccount,
  resolveOtherAuthor,
} from "./postAccounts.ts";
import type { PostInput } from "./postInput.ts";
import { UploadRows } from "./UploadRows.tsx";
import { useDraftSaving } from "./useDraftSaving.ts";
import type { FirstWordsState } from "./useFirstWords.ts";
import { useMentions } from "./useMentions.ts";
import { usePostUploads } from "./usePostUploads.ts";
import { useSubmit } from "./useSubmit.ts";
import "./ComposerBody.css";

export interface ComposerHandle {
  /** Whether something would be lost if the editor closed. */
  isDirty: () => boolean;
  saveDraft: () => Promise<PostDraft | undefined>;
  hasPersistedDraft: () => boolean;
  /** The user lets go of what isn't saved. */
  discard: () => void;
  /** What has not been handed over yet doesn't go out. */
  stopPosting: () => void;
}

export interface ComposerBodyProps {
  ref?: Ref<ComposerHandle>;
  isOpen: boolean;
  defaultContent: string;
  /** Written before the editor was there; they stand before everything else. */
  firstWords: FirstWordsState;
  parentStuff?: Stuff | undefined;
  /** After the post has been handed over. */
  close: () => void;
  /** Asks first whether to save what isn't. */
  requestClose: () => void;
  /** False also when the editor has closed. */
  onUploadingChange: (isUploading: boolean) => void;
  onOpenDrafts: () => void;
  onParentClick: (parent: NostrEvent) => void;
  /** Relays of the page on which the editor was opened. */
  openFrom: string[];
  highlightedText?: string | undefined;
  initialDraft?: WrittenDraft | undefined;
}

/** The account to post as. It follows the current one when that changes; who wants to be nobody stays that. */
function usePostAsAccount(draft: WrittenDraft | undefined) {
  const { account, accounts } = useNostr();
  const [followed, setFollowed] = useState(account);
  const [postAsAccount, setPostAsAccount] = useState(() =>
    initialPostAsAccount(draft, { current: account, stored: accounts }),
  );
  if (!isSameAccount(followed, account)) {
    setFollowed(account);
    if (!isAnonymousAccount(postAsAccount)) setPostAsAccount(account);
  }
  return [postAsAccount, setPostAsAccount] as const satisfies readonly [AccountPointer | null, unknown];
}

/** Everything about one post, from its text to the button that sends it. */
export function ComposerBody(props: ComposerBodyProps) {
  const { ref, isOpen, close, defaultContent, parentStuff, highlightedText, openFrom, initialDraft } = props;
  const { onUploadingChange } = props;
  const t = useMessages();
  const { isSmallScreen } = useScreenSize();
  const parentEvent = typeof parentStuff === "string" ? undefined : parentStuff;

  const [settings, setSettings] = useState(() => {
    if (initialDraft) registerDraftAssets(initialDraft);
    return createSettings(initialDraft, getFirstTargets(openFrom, getParentRelayUrls(parentEvent)));
  });
  const change = (changes: Partial<ComposerSettings>) => setSettings((all) => ({ ...all, ...changes }));
  const [text, setText] = useState<string>();
  const [areOptionsShown, setAreOptionsShown] = useState(false);
  const [postAsAccount, setPostAsAccount] = usePostAsAccount(initialDraft);
  const { uploads, handlers } = usePostUploads();
  const { pubkey, getSignerForAccount } = useNostr();
  const uploading = {
    ...handlers,
    getAuthor: async () => resolveOtherAuthor(postAsAccount, { pubkey, getSignerForAccount }),
  };
  const firstText = initialDraft?.text ?? defaultContent;
  const people = useMentions(text ?? firstText, parentEvent, postAsAccount?.pubkey);
  const textarea = useRef<PostTextareaHandle>(null);

  const { protection, ...post } = settings;
  const input: PostInput | undefined =
    text === undefined
      ? undefined
      : {
          ...post,
          text,
          mentions: people.mentions,
          parentStuff,
          highlightedText,
          isProtectedEvent: protection.isOn,
          postAsAccount,
          defaultContent,
          openFrom,
          getEditorJson: () => textarea.current?.getJSON(),
        };
  const saving = useDraftSaving(input, initialDraft);
  const isUploading = uploads.length > 0;
  useEffect(() => {
    if (!isUploading) return;
    onUploadingChange(true);
    return () => onUploadingChange(false);
  }, [isUploading, onUploadingChange]);
  const { canSubmit, isPosting, submit, stop } = useSubmit({ input, isUploading, isOpen, saving, close });
  useImperativeHandle(ref, () => ({ ...saving, stopPosting: stop }));
  const handleStart = useEffectEvent(props.firstWords.handOver);
  useEffect(() => handleStart(), []);

  const submitLabel = highlightedText ? t("Publish Highlight") : t(parentStuff ? "Reply" : "Post");
  const submitButton = (
    <Button
      disabled={!canSubmit || isPosting}
      aria-busy={isPosting}
      onClick={(event) => {
        event.stopPropagation();
        // The press may have been meant for another site's window.
        if (!mayBeForeign()) void submit();
      }}
    >
      {isPosting && <Spinner />}
      {submitLabel}
    </Button>
  );
  return (
    <div className="composer">
      {parentEvent && (
        <ParentPreview
          parentEvent={parentEvent}
          highlightedText={highlightedText}
          onClick={() => props.onParentClick(parentEvent)}
        />
      )}
      <PostTextarea
        ref={textarea}
        text={text ?? ""}
        setText={setText}
        initialContent={{
          json: initialDraft?.editorJson,
          text: firstText,
          firstWords: props.firstWords.text,
          firstFiles: props.firstWords.files,
        }}
        onSubmit={submit}
        {...uploading}
        isLocked={isPosting}
        placeholder={highlightedText && t("Write your thoughts about this highlight...")}
        postAsAccount={postAsAccount}
        onPostAsAccountChange={setPostAsAccount}
        allowAnonymous={parentStuff !== undefined && !highlightedText}
        previewPubkey={getPreviewPubkey(postAsAccount)}
        topRightActions={
          isSmallScreen && (
            <>
              <DraftsButton onClick={props.onOpenDrafts} />
              {submitButton}
            </>
          )
        }
      />
      {postAsAccount && !canPostWithAccount(postAsAccount) && (
        <p className="composer-hint">{t("With a public key alone you can read, but not post")}</p>
      )}
      {/* What is changed while the post is being prepared would not be in it. */}
      {settings.isPoll ? (
        <div inert={isPosting}>
          <PollCreateForm
            pollCreateData={settings.pollCreateData}
            setPollCreateData={(pollCreateData) => change({ pollCreateData })}
            setIsPoll={(isPoll) => change({ isPoll })}
          />
        </div>
      ) : (
        <div className="composer-targets" inert={isPosting}>
          <PostRelaySelector
            parentEvent={parentEvent}
            items={settings.targets}
            onItemsChange={(targets) => change({ targets, protection: followTargets(protection, targets) })}
          />
          <ProtectionSwitch
            isOn={protection.isOn}
            onChange={(isOn) => change({ protection: { isOn, isByHand: true } })}
          />
        </div>
      )}
      <UploadRows uploads={uploads} />
      <ComposerTools
        isLocked={isPosting}
        getTextarea={() => textarea.current}
        uploads={uploading}
        poll={
          parentStuff === undefined
            ? { isOn: settings.isPoll, toggle: () => change({ isPoll: !settings.isPoll }) }
            : undefined
        }
        options={{ isOn: areOptionsShown, toggle: () => setAreOptionsShown(!areOptionsShown) }}
      >
        <div inert={isPosting}>
          <MentionsSelector {...people} />
        </div>
        {!isSmallScreen && (
          <>
            <Button variant="secondary" onClick={props.requestClose}>
              {t("Cancel")}
            </Button>
            {submitButton}
          </>
        )}
      </ComposerTools>
      <PostOptions
        posting={isPosting}
        show={areOptionsShown}
        addClientTag={settings.addClientTag}
        setAddClientTag={(addClientTag) => change({ addClientTag })}
        isNsfw={settings.isNsfw}
        setIsNsfw={(isNsfw) => change({ isNsfw })}
        minPow={settings.minPow}
        setMinPow={(minPow) => change({ minPow })}
      />
    </div>
  );
}
