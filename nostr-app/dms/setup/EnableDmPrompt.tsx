import { LockKeyhole } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Spinner } from "../../ui/Spinner.tsx";
import { Notice } from "./Notice.tsx";

/** Makes the key for private messages as soon as it shows. The button is for when that failed. */
export function EnableDmPrompt({ onPublish }: { onPublish: (isPressed: boolean) => Promise<void> }) {
  const t = useMessages();
  const [isPublishing, setIsPublishing] = useState(false);
  const hasBegun = useRef(false);

  async function publish(isPressed: boolean) {
    setIsPublishing(true);
    // The action has told why it failed.
    await onPublish(isPressed).catch(() => {});
    setIsPublishing(false);
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: once only, also where a component is mounted twice
  useEffect(() => {
    if (hasBegun.current) return;
    hasBegun.current = true;
    void publish(false);
  }, []);

  return (
    <Notice
      icon={<LockKeyhole />}
      title={t("Enable Direct Messages")}
      text={t(
        "Direct messages are end-to-end encrypted with a dedicated key pair, separate from your Nostr identity key. Only the public portion is published so others can send you encrypted messages.",
      )}
    >
      <Button disabled={isPublishing} aria-busy={isPublishing} onClick={() => publish(true)}>
        {isPublishing && <Spinner />}
        {t(isPublishing ? "Publishing..." : "Publish Encryption Key")}
      </Button>
    </Notice>
  );
}
