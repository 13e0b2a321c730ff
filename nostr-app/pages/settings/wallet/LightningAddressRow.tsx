import { useId, useState } from "react";
import { changeOwnProfile } from "../../../providers/changeOwnProfile.ts";
import { useNostr } from "../../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { showFailure } from "../../../providers/showFailure.ts";
import { toast } from "../../../providers/toast.ts";
import { getLightningField, setLightningAddress } from "../../../services/lightning/lightningAddress.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import { Input } from "../../../ui/controls/TextFields.tsx";
import { Spinner } from "../../../ui/Spinner.tsx";
import { SettingsRow } from "../../../ui/settings/SettingsRow.tsx";

const PLACEHOLDER = "xxxxxxxx@xxx.xxx";

/** Where others send money to the current account. It stands in the profile, for every client to read. */
export function LightningAddressRow() {
  const { profile, profileEvent } = useNostr();
  return (
    profile && profileEvent && <AddressField key={profile.pubkey} stored={profile.lightningAddress ?? ""} />
  );
}

function AddressField({ stored }: { stored: string }) {
  const t = useMessages();
  const id = useId();
  const nostr = useNostr();
  /** Undefined as long as the field shows what is stored. */
  const [edited, setEdited] = useState<string>();
  const [isSaving, setIsSaving] = useState(false);

  async function handleSave() {
    if (edited === undefined || isSaving) return;
    const address = edited.trim();
    if (address && !getLightningField(address)) {
      toast.error(t("Invalid Lightning Address. Please enter a valid Lightning Address or LNURL."));
      return;
    }
    setIsSaving(true);
    try {
      await changeOwnProfile(nostr, (content) => setLightningAddress(content, address));
      // What was typed meanwhile is still to be saved.
      setEdited((latest) => (latest === edited ? undefined : latest));
    } catch (error) {
      showFailure(t("Failed to update profile with Lightning Address"), error);
    } finally {
      setIsSaving(false);
    }
  }
  return (
    <SettingsRow layout="stacked" title={t("Lightning Address (or LNURL)")} htmlFor={id}>
      <form
        className="lightning-address-field"
        onSubmit={(event) => {
          event.preventDefault();
          void handleSave();
        }}
      >
        <Input
          id={id}
          inputMode="email"
          autoCapitalize="none"
          autoComplete="off"
          spellCheck={false}
          placeholder={PLACEHOLDER}
          value={edited ?? stored}
          onChange={({ target }) => setEdited(target.value)}
        />
        <Button type="submit" disabled={edited === undefined || isSaving} aria-busy={isSaving}>
          {isSaving ? <Spinner /> : t("Save")}
        </Button>
      </form>
    </SettingsRow>
  );
}
