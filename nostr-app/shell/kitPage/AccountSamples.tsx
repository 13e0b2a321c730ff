/*
 * Samples for trying accounts by hand: logging in and out, publishing a note, and seeing avatars,
 * signer badges and callouts. Everything about the current account comes from useNostr, so a login
 * here changes the whole sample at once. Logout and the avatars are there only with an account,
 * whereas publishing can be tried without one to see how it fails.
 */
import { useState } from "react";
import { Callout } from "../../accounts/custody/Callout.tsx";
import { UserAvatar } from "../../accounts/people/UserAvatar.tsx";
import { SignerTypeBadge } from "../../accounts/SignerTypeBadge.tsx";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { SIGNER_TYPES } from "../../services/settings/account.ts";
import { getErrorMessages } from "../../services/util/getErrorMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Input } from "../../ui/controls/TextFields.tsx";
import { Row, Sample } from "./Sample.tsx";

/**
 * Written out by hand, so a size added to the avatar has to be added here as well. Each also
 * serves as the React key and must occur once.
 */
const AVATAR_SIZES = ["tiny", "xSmall", "small", "medium", "normal", "semiBig", "big", "large"] as const;

/** Says something as the current account, to try its signer. */
function PublishSample() {
  const { publish } = useNostr();
  const [text, setText] = useState("");
  const [result, setResult] = useState("");

  async function handlePublish() {
    setResult("Publishing...");
    // Nostr counts in whole seconds and Date.now in milliseconds: 1700000000999 becomes
    // 1700000000.
    const created_at = Math.floor(Date.now() / 1000);
    // A failure does not throw past this line: getErrorMessages turns it into a list of messages,
    // which takes the place of the event.
    const event = await publish({ kind: 1, content: text, tags: [], created_at }).catch(getErrorMessages);
    // An array therefore means failure and is shown as one line, while anything else is the
    // published event.
    setResult(Array.isArray(event) ? event.join(" ") : `Published: ${event.content}`);
  }
  return (
    <Row>
      <Input aria-label="Note" value={text} onChange={({ target }) => setText(target.value)} />
      <Button onClick={handlePublish}>Publish</Button>
      <output aria-label="Result">{result}</output>
    </Row>
  );
}

export function AccountSamples() {
  const { account, startLogin, removeAccount } = useNostr();
  return (
    <Sample title="Accounts">
      <Row>
        <output aria-label="Current account">{account?.signerType ?? "nobody"}</output>
        <Button onClick={startLogin}>Login</Button>
        {account && (
          <Button variant="outline" onClick={() => removeAccount(account)}>
            Logout
          </Button>
        )}
      </Row>
      <PublishSample />
      {account && (
        <Row>
          {AVATAR_SIZES.map((size) => (
            <UserAvatar key={size} userId={account.pubkey} size={size} />
          ))}
        </Row>
      )}
      <Row>
        {SIGNER_TYPES.map((type) => (
          <SignerTypeBadge key={type} signerType={type} />
        ))}
        <SignerTypeBadge signerType="bunker" isZirarazuruv />
      </Row>
      <Callout title="How it works" content="Something to know." />
      <Callout variant="success" title="What happens next" content="All went well." />
      <Callout variant="alert" title="Keep your private key safe" content="Something to take care of." />
    </Sample>
  );
}
