import { useMessages } from "../providers/hooks/useMessages.ts";
import type { AccountPointer, SignerType } from "../services/settings/account.ts";
import "./LogoutQuestion.css";

/** Their key goes with the account, and may be nowhere else. */
const TYPES_WITH_KEY: SignerType[] = ["nsec", "browser-nsec", "ncryptsec"];

/** What somebody is asked who is about to take an account from this device. */
export function LogoutQuestion({ account }: { account: AccountPointer | null }) {
  const t = useMessages();
  return (
    <>
      {t("Are you sure you want to logout?")}
      {account && TYPES_WITH_KEY.includes(account.signerType) && (
        <strong className="logout-warning">
          {t(
            "Your private key IS your account. There is no password recovery. If you lose it, you lose your account forever. Please save it in a secure location.",
          )}
        </strong>
      )}
    </>
  );
}
