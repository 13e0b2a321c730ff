import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Callout } from "./Callout.tsx";

export function KeyCustodyHowItWorks() {
  const t = useMessages();
  return (
    <Callout
      title={t("How it works")}
      content={t(
        "Your private key is split into shards held by separate, independent operators, so it is never stored in one place. Google is only used to prove your identity to the operators, never to store your key.",
      )}
    />
  );
}
