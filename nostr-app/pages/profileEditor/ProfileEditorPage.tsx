import { Metadata } from "nostr-tools/kinds";
import { type ComponentProps, type Ref, useEffect, useEffectEvent, useId, useRef, useState } from "react";
import { changeOwnProfile } from "../../providers/changeOwnProfile.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useIsRunning } from "../../providers/hooks/useIsRunning.ts";
import { useLatest } from "../../providers/hooks/useLatest.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { useUnsavedForm } from "../../providers/hooks/useUnsavedForm.ts";
import { showFailure } from "../../providers/showFailure.ts";
import { type Profile, parseProfile } from "../../services/events/profile.ts";
import { clientService } from "../../services/singletons.ts";
import { fireAndForget } from "../../services/util/fireAndForget.ts";
import { runOnce } from "../../services/util/singleRuns.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { FormItem } from "../../ui/controls/FormItem.tsx";
import { Input, Label, Textarea } from "../../ui/controls/TextFields.tsx";
import type { PageHandle } from "../../ui/navigation/PrimaryPageContext.ts";
import { useIsOnTop, useSecondaryPage } from "../../ui/navigation/SecondaryPageContext.ts";
import { SecondaryPageLayout } from "../../ui/navigation/SecondaryPageLayout.tsx";
import { Spinner } from "../../ui/Spinner.tsx";
import { UnsavedNotice } from "../../ui/UnsavedNotice.tsx";
import { useEditorOwner } from "../emoji/useEditorOwner.ts";
import { type PictureField, ProfilePictures } from "./ProfilePictures.tsx";
import {
  applyProfileEdits,
  findFault,
  getProfileFields,
  hasUnsavedEdits,
  type ProfileFields,
  readProfileEdits,
} from "./profileFields.ts";
import "./ProfileEditorPage.css";

const NO_EDITS: Partial<ProfileFields> = {};

interface ProfileEditorPageProps {
  ref: Ref<PageHandle>;
  index: number;
}

/** Another device may have changed the profile since it was last asked for; whoever goes on from an old text undoes that. */
function useNewestProfile(pubkey: string) {
  const { updateProfileEvent } = useNostr();
  const refresh = useEffectEvent(async () => {
    const { event } = await clientService.findOwnEvent({ pubkey, kind: Metadata });
    if (event) await updateProfileEvent(event);
  });
  useEffect(() => fireAndForget(refresh), []);
}

/** What others see of the current account. */
export function ProfileEditorPage(props: ProfileEditorPageProps) {
  const t = useMessages();
  const owner = useEditorOwner();
  const { profile, startLogin } = useNostr();
  /** Stays when the session ends by itself, and with it what was typed. */
  const [shown, setShown] = useState(profile);
  if (profile && profile !== shown) setShown(profile);

  if (shown && shown.pubkey === owner) return <ProfileForm key={owner} {...props} profile={shown} />;
  return (
    <SecondaryPageLayout {...props} title={t("Edit")}>
      <div className="profile-editor-message">
        {owner ? <Spinner /> : <Button onClick={startLogin}>{t("Login")}</Button>}
      </div>
    </SecondaryPageLayout>
  );
}

function ProfileForm({ profile, ...page }: ProfileEditorPageProps & { profile: Profile }) {
  const t = useMessages();
  const nostr = useNostr();
  useNewestProfile(profile.pubkey);
  const aboutId = `profile-about-textarea${useId()}`;
  const { pop } = useSecondaryPage();
  const isOnTop = useIsOnTop(page.index);
  /** Only what the user has changed: the other fields follow the profile. */
  const unsaved = useUnsavedForm(`profile ${profile.pubkey}`, readProfileEdits, () => NO_EDITS);
  const edits = unsaved.form;
  const [faults, setFaults] = useState<Partial<ProfileFields>>({});
  const form = useRef<HTMLDivElement>(null);
  const [uploadingFields, setUploadingFields] = useState<PictureField[]>([]);
  const getCurrent = useLatest({ edits, isOnTop, isUploading: uploadingFields.length > 0 });
  const runName = `save profile ${profile.pubkey}`;
  const isSaving = useIsRunning(runName);
  const stored = getProfileFields(profile);
  const fields = { ...stored, ...edits };
  // Whoever has left while it was being saved comes back to it as it was typed.
  const hasEdits = hasUnsavedEdits(stored, edits);

  function edit(field: keyof ProfileFields, text: string) {
    unsaved.change((others) => ({ ...others, [field]: text }));
    setFaults(({ [field]: _, ...others }) => others);
  }
  function handleDiscard() {
    unsaved.settle(NO_EDITS);
    setFaults({});
  }
  async function handleSave() {
    const fault = findFault(fields);
    if (fault) {
      setFaults((others) => ({ ...others, [fault.field]: t(fault.text) }));
      // It may be far below.
      form.current?.querySelector<HTMLElement>(`[name="${fault.field}"]`)?.focus();
      return;
    }
    try {
      await changeOwnProfile(nostr, (content) => {
        const event = { pubkey: profile.pubkey, content: JSON.stringify(content), created_at: 0, tags: [] };
        return applyProfileEdits(content, getProfileFields(parseProfile(event)), edits);
      });
    } catch (error) {
      return showFailure(t("Failed to save profile"), error);
    }
    // What was typed meanwhile is still to be saved, as a picture on its way will be. Who has gone elsewhere stays there.
    const current = getCurrent();
    if (current.edits !== edits) return;
    unsaved.settle(NO_EDITS);
    if (current.isOnTop && form.current && !current.isUploading) pop();
  }
  const bind = (field: keyof ProfileFields) => ({
    name: field,
    value: fields[field],
    onChange: ({ target }: { target: { value: string } }) => edit(field, target.value),
  });
  const bindChecked = (field: keyof ProfileFields) => ({ ...bind(field), error: faults[field] });
  return (
    <SecondaryPageLayout
      {...page}
      title={profile.username}
      controls={
        <Button
          size="sm"
          className="profile-editor-save"
          disabled={isSaving || !hasEdits}
          aria-busy={isSaving}
          aria-label={t("Save")}
          onClick={() => nostr.checkLogin(() => runOnce(runName, handleSave))}
        >
          {isSaving ? <Spinner /> : t("Save")}
        </Button>
      }
    >
      <div ref={form}>
        {unsaved.isFromBefore && hasEdits && <UnsavedNotice onDiscard={handleDiscard} />}
        <ProfilePictures
          pubkey={profile.pubkey}
          banner={fields.banner.trim()}
          picture={fields.picture.trim()}
          uploadingFields={uploadingFields}
          onUploadingChange={setUploadingFields}
          onUploaded={edit}
        />
        <div className="profile-editor-fields">
          <TextItem
            id="profile-avatar-url-input"
            label={t("Avatar URL")}
            inputMode="url"
            placeholder="https://..."
            {...bind("picture")}
          />
          <TextItem
            id="profile-banner-url-input"
            label={t("Banner URL")}
            inputMode="url"
            placeholder="https://..."
            {...bind("banner")}
          />
          <TextItem
            id="profile-username-input"
            label={t("Display Name")}
            dir="auto"
            autoCapitalize="words"
            {...bind("name")}
          />
          <FormItem>
            <Label htmlFor={aboutId}>{t("Bio")}</Label>
            <Textarea id={aboutId} className="profile-editor-about" dir="auto" {...bind("about")} />
          </FormItem>
          <TextItem id="profile-website-input" label={t("Website")} inputMode="url" {...bind("website")} />
          <TextItem
            id="profile-nip05-input"
            label={t("Nostr Address (NIP-05)")}
            inputMode="email"
            {...bindChecked("nip05")}
          />
          <TextItem
            id="profile-lightning-address-input"
            label={t("Lightning Address (or LNURL)")}
            inputMode="email"
            {...bindChecked("lightningAddress")}
          />
          <TextItem
            id="profile-sp-address-input"
            label={t("Silent Payment Address (BIP 352)")}
            dir="ltr"
            placeholder="sp1qq..."
            {...bindChecked("sp")}
          />
        </div>
      </div>
    </SecondaryPageLayout>
  );
}

interface TextItemProps extends ComponentProps<"input"> {
  id: string;
  label: string;
  /** What is wrong with the text, under the field. */
  error?: string | undefined;
}

function TextItem({ id: name, label, error, ...props }: TextItemProps) {
  const id = `${name}${useId()}`;
  const errorId = `${id}-error`;
  return (
    <FormItem>
      <Label htmlFor={id}>{label}</Label>
      <Input
        id={id}
        autoCapitalize="none"
        autoComplete="off"
        spellCheck={false}
        aria-invalid={error ? true : undefined}
        aria-describedby={error ? errorId : undefined}
        {...props}
      />
      {error && (
        <p id={errorId} className="profile-editor-fault" role="alert">
          {error}
        </p>
      )}
    </FormItem>
  );
}
