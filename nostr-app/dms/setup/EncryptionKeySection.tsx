/*
 * Sets two paragraphs of explanation above the button that resets the key, so that the
 * consequences are read before it is pressed. Nothing is reset here: `onReset` is passed to the
 * button, which gets it as `onConfirm`, and in `DmPage` it is the `reset` of the gate.
 */
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { ResetEncryptionKeyButton } from "./ResetEncryptionKeyButton.tsx";
import "./DmSettings.css";

/** Explains the key of the private messages, and makes a new one. */
export function EncryptionKeySection({ onReset }: { onReset: () => Promise<void> }) {
  const t = useMessages();
  return (
    <section className="dm-settings-section">
      <h3>{t("Encryption Key")}</h3>
      <p>
        {t(
          "Your encryption key is a dedicated key pair used to encrypt and decrypt direct messages. It is separate from your Nostr identity key and stored locally on your device.",
        )}
      </p>
      <p>
        {t(
          "Resetting will generate a new key. Messages encrypted with the old key can no longer be decrypted, but the chat history already saved on this device will not be lost. To keep it safe, export and back up your chat history before proceeding.",
        )}
      </p>
      <ResetEncryptionKeyButton onConfirm={onReset} />
    </section>
  );
}
