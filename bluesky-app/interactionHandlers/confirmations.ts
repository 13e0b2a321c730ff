import { confirmModal } from "../modals/confirmModal.ts";

/** Asked wherever an account can be blocked. */
export function confirmBlock(): Promise<boolean> {
  return confirmModal(
    "Blocked accounts cannot reply in your threads, mention you, or otherwise interact with you.",
    { title: "Block Account?", confirmButtonText: "Block", confirmButtonStyle: "danger" },
  );
}
