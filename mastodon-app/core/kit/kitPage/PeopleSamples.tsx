import type { mastodon } from "masto";
import { CollectionCard } from "../collections/CollectionCard.tsx";
import { EmojiReactionText } from "../notifications/EmojiReactionText.tsx";
import { AccountBlock } from "../people/AccountBlock.tsx";
import { Avatar } from "../people/Avatar.tsx";
import { NameText } from "../people/NameText.tsx";
import { Sample } from "./Sample.tsx";
import { COLLECTION, EMOJIS, PEOPLE } from "./samples.ts";

const relationship = (id: string, more: Partial<mastodon.v1.Relationship>): mastodon.v1.Relationship => ({
  id,
  following: false,
  showingReblogs: false,
  notifying: false,
  followedBy: false,
  blocking: false,
  blockedBy: false,
  muting: false,
  mutingNotifications: false,
  requested: false,
  domainBlocking: false,
  endorsed: false,
  note: "",
  requestedBy: false,
  languages: [],
  ...more,
});

export function PeopleSamples() {
  const { oda, ilse, depot, leaf, reem, long, faceless } = PEOPLE;
  return (
    <>
      <Sample title="Pictures">
        <p class="kit-row">
          {(["s", "m", "l", "xl", "xxl", "xxxl"] as const).map((size) => (
            <Avatar key={size} url={oda.avatar} size={size} />
          ))}
        </p>
        <p class="kit-row">
          <Avatar url={depot.avatar} size="xxl" squircle alt="A bot" />
          <Avatar url={leaf.avatar} size="xxl" alt="See-through" />
          <Avatar size="xxl" alt="None" />
          <Avatar url="data:image/png;base64,AAAA" size="xxl" alt="Broken" />
          <span class="avatars">
            {[oda, ilse, depot, reem].map(({ id, avatar, bot }) => (
              <Avatar key={id} url={avatar} size="l" squircle={bot} />
            ))}
          </span>
        </p>
      </Sample>
      <Sample title="Names">
        {Object.values(PEOPLE).map((account) => (
          <p key={account.id}>
            <NameText account={account} instance="lantern.example" showAvatar />
          </p>
        ))}
        <p>
          <NameText account={reem} instance="lantern.example" showAcct />
        </p>
        <p>
          <NameText account={oda} instance="lantern.example" short />,{" "}
          <NameText account={ilse} instance="lantern.example" short />
        </p>
        <p>
          <EmojiReactionText
            account={<NameText account={oda} instance="lantern.example" />}
            emoji="teapot"
            emojiURL={EMOJIS[0]?.url}
          />
        </p>
      </Sample>
      <Sample title="Accounts">
        <AccountBlock skeleton />
        <AccountBlock
          account={oda}
          instance="tidepool.example"
          showStats
          avatarSize="xxl"
          relationship={relationship(oda.id, { following: true, followedBy: true })}
        />
        <AccountBlock
          account={ilse}
          instance="lantern.example"
          showStats
          avatarSize="xxl"
          relationship={relationship(ilse.id, { requested: true })}
        />
        <AccountBlock account={depot} instance="rails.example" showStats avatarSize="xxl" />
        <AccountBlock account={leaf} instance="lantern.example" showStats avatarSize="xxl" />
        <AccountBlock account={reem} instance="lantern.example" showActivity avatarSize="xxl" />
        <AccountBlock account={long} instance="lantern.example" showStats avatarSize="xxl" />
        <AccountBlock account={faceless} instance="lantern.example" avatarSize="xxl" />
      </Sample>
      <Sample title="Collections">
        <CollectionCard collection={COLLECTION} instance="lantern.example" showMeta />
        <CollectionCard collection={COLLECTION} instance="lantern.example" size="l" />
        <CollectionCard
          collection={{ ...COLLECTION, sensitive: true, name: "Shown to nobody by accident" }}
          instance="lantern.example"
        />
      </Sample>
    </>
  );
}
