/*
 * Follows a store of password requests and shows the current one as a dialog, or nothing while
 * there is none. The request's own confirm and cancel take the answer.
 */
import { useSyncExternalStore } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { PasswordPrompts as Prompts } from "../session/passwordPrompts.ts";
import { PasswordPrompt } from "./PasswordPrompt.tsx";

/** Asks for the passwords that logins wait for, one after the other. */
export function PasswordPrompts({ prompts }: { prompts: Prompts }) {
  const t = useMessages();
  // React calls both functions without their object, and getRequest has to return the same value
  // until the request changes, or rendering would not settle.
  const request = useSyncExternalStore(prompts.listen, prompts.getRequest);
  if (!request) return null;
  // The id as key mounts a new prompt for another request, so what was typed for one isn't left in
  // the field for the next.
  return (
    <PasswordPrompt
      key={request.id}
      open
      title={t("Enter Password")}
      description={t("Enter the password to decrypt your ncryptsec")}
      onConfirm={request.confirm}
      onCancel={request.cancel}
    />
  );
}
