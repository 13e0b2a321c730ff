/*
 * Draws the parts that show a person: avatars, name, follow button, menus, key chip and QR code.
 * All of them get the same pubkey, so they can be compared for one account; only the payment badge
 * gets a text of its own.
 */
import { UserAvatar } from "../../accounts/people/UserAvatar.tsx";
import { Username } from "../../accounts/people/Username.tsx";
import { FollowButton } from "../../notes/people/FollowButton.tsx";
import { LargeProfileAvatar } from "../../notes/people/LargeProfileAvatar.tsx";
import { Nip05 } from "../../notes/people/Nip05.tsx";
import { NpubChip } from "../../notes/people/NpubChip.tsx";
import { NpubQrCode } from "../../notes/people/NpubQrCode.tsx";
import { ProfileOptions } from "../../notes/people/ProfileOptions.tsx";
import { SilentPaymentBadge } from "../../notes/people/SilentPaymentBadge.tsx";
import { MAKER_AUTHOR_PUBKEY } from "../../services/constants/urls.ts";
import { Row, Sample } from "./Sample.tsx";

/**
 * Four characters and eleven times ten more make 114, with no space at which a line could break.
 * It is put together only to be shown and isn't meant to receive payments.
 */
const PAYMENT_ADDRESS = `sp1q${"qlamp0p1er".repeat(11)}`;

export function PeopleSamples() {
  const pubkey = MAKER_AUTHOR_PUBKEY;
  return (
    <Sample title="People">
      <div className="kit-banner">
        <LargeProfileAvatar userId={pubkey} />
      </div>
      <Row>
        <UserAvatar userId={pubkey} />
        <Username userId={pubkey} />
        <Nip05 pubkey={pubkey} />
      </Row>
      <Row>
        <FollowButton pubkey={pubkey} />
        <ProfileOptions pubkey={pubkey} />
        <ProfileOptions pubkey={pubkey} triggerStyle="note-options" />
      </Row>
      <Row>
        <NpubChip pubkey={pubkey} />
        <NpubQrCode pubkey={pubkey} />
        <SilentPaymentBadge sp={PAYMENT_ADDRESS} />
      </Row>
    </Sample>
  );
}
