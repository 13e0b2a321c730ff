/*
 * Builds the menu of a hashtag page: following and featuring, the media filter, adding and
 * removing tags, a shortcut, and other servers. The page's tags are never changed in place; each
 * change navigates to a route with the new set. Facts about a single tag are loaded by useTagFacts
 * while the menu is still closed, and TagActions gets them with their setters, so what it changes
 * outlasts the closing of the menu. Writes whose answer was lost are checked against the server
 * before they count as failed.
 */
import { FocusableItem, MenuDivider, MenuHeader, MenuItem } from "@szhsin/react-menu";
import type { mastodon } from "masto";
import { useEffect, useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { isPixelfed } from "../../core/api/instance.ts";
import { removeOnce } from "../../core/api/removeOnce.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { navigate } from "../../core/kit/links/router.tsx";
import { MenuConfirm } from "../../core/kit/menus/MenuConfirm.tsx";
import { MoreMenu } from "../../core/kit/menus/MoreMenu.tsx";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";
import { tellFailure } from "../../core/kit/toasts/tellFailure.ts";
import { SHORTCUTS_LIMIT } from "../../core/shell/shortcuts/shortcutTypes.ts";
import { forgetFollowedTags } from "../../core/state/followedTags.ts";
import { type Shortcut, states } from "../../core/state/states.ts";
import { getCurrentAccount } from "../../core/storage/accounts.ts";
import { askUntilKnown } from "../../core/util/askUntilKnown.ts";
import { toComparable } from "../../core/util/typedText.ts";
import { hashtagsRoute, isSameTag, TOTAL_TAGS_LIMIT } from "./hashtags.ts";
import { ServerMenuItems } from "./ServerMenuItems.tsx";

export interface HashtagMenuProps {
  tags: readonly string[];
  instance: string;
  onlyMedia: boolean;
  toggleMedia: () => void;
}

/** Whether a shortcut leads to the same posts already. */
function isSameShortcut(shortcut: Shortcut | null, wanted: Shortcut): boolean {
  if (shortcut?.type !== "hashtag") return false;
  // Makes the order of words and the space between them irrelevant: "moss  fern" and "fern moss"
  // both become "fern moss".
  const sort = (text: unknown) =>
    toComparable(String(text ?? ""))
      .split(/\s+/)
      .sort()
      .join(" ");
  // The server and the media filter are compared only when the stored shortcut names them; one
  // without a server matches the same tags on any server. A stored media shortcut doesn't match a
  // wanted one without the filter.
  return (
    sort(shortcut.hashtag) === sort(wanted.hashtag) &&
    (!shortcut.instance || shortcut.instance === wanted.instance) &&
    (!shortcut.media || shortcut.media === wanted.media)
  );
}

function addShortcut({ tags, instance, onlyMedia }: HashtagMenuProps): void {
  // Checked before the search for duplicates, so a full list gives this message even for a
  // shortcut that exists.
  if (states.shortcuts.length >= SHORTCUTS_LIMIT) {
    alert(
      t(
        "{SHORTCUTS_LIMIT, plural, one {Max # shortcut reached. Unable to add shortcut.} other {Max # shortcuts reached. Unable to add shortcut.}}",
        { SHORTCUTS_LIMIT },
      ),
    );
    return;
  }
  // The media key is left out when the filter is off, as spreading false adds nothing.
  const shortcut: Shortcut = {
    type: "hashtag",
    hashtag: tags.join(" "),
    instance,
    ...(onlyMedia && { media: "on" }),
  };
  if (states.shortcuts.some((one) => isSameShortcut(one, shortcut))) {
    alert(t("This shortcut already exists"));
    return;
  }
  // A new array is set, so whoever still holds the old one doesn't see it change.
  states.shortcuts = [...states.shortcuts, shortcut];
  showToastNotice(t("Hashtag shortcut added"));
}

/** Everything that can be done with the posts of a hashtag. */
export function HashtagMenu(props: HashtagMenuProps) {
  const { tags, instance, onlyMedia, toggleMedia } = props;
  const go = (next: readonly string[]) => navigate(hashtagsRoute(next, instance, onlyMedia));
  const isFull = tags.length >= TOTAL_TAGS_LIMIT;
  // Asked for here and not in TagActions, which is drawn inside the menu and would start too late.
  const facts = useTagFacts(tags, instance);

  function addTag(text: string) {
    // Takes away one leading sign, also the full-width one: " ＃moss " becomes "moss".
    const tag = text.trim().replace(/^[#＃]/, "");
    // A lone "#" leaves nothing and is ignored, as is a tag already on the page. Sorting gives the
    // same route whichever tag was added first, and works on the copy, so the props stay as they
    // are.
    if (tag && !tags.some((one) => isSameTag(one, tag))) go([...tags, tag].sort());
  }

  return (
    <MoreMenu>
      {tags.length === 1 && <TagActions hashtag={tags[0] ?? ""} instance={instance} {...facts} />}
      {!isPixelfed() && (
        <>
          <MenuHeader>{t("Filters")}</MenuHeader>
          <MenuItem type="checkbox" checked={onlyMedia} onClick={toggleMedia}>
            <span>{t("Media only")}</span>
          </MenuItem>
          <MenuDivider />
        </>
      )}
      <FocusableItem className="menu-field" disabled={isFull}>
        {({ ref, closeMenu }) => (
          <form
            onSubmit={(event) => {
              // Without this the browser would submit the form itself and load the page anew.
              event.preventDefault();
              addTag(String(new FormData(event.currentTarget).get("hashtag") ?? ""));
              closeMenu();
            }}
          >
            <Icon icon="hashtag" />
            <input
              ref={ref}
              type="text"
              name="hashtag"
              required
              disabled={isFull}
              pattern="\s*[#＃]?[^\s#＃]+\s*"
              placeholder={
                isFull
                  ? t("{TOTAL_TAGS_LIMIT, plural, other {Max # tags}}", { TOTAL_TAGS_LIMIT })
                  : t("Add hashtag")
              }
              aria-label={t("Add hashtag")}
              autocorrect="off"
              autocapitalize="off"
              spellcheck={false}
              dir="auto"
              enterkeyhint="go"
            />
          </form>
        )}
      </FocusableItem>
      {tags.map((tag) => (
        <MenuItem
          key={tag}
          disabled={tags.length === 1}
          onClick={() => go(tags.filter((one) => one !== tag))}
        >
          <Icon icon="x" alt={t("Remove hashtag")} />
          <span class="bidi-isolate">
            <span class="more-insignificant">#</span>
            {tag}
          </span>
        </MenuItem>
      ))}
      <MenuDivider />
      <MenuItem disabled={!getCurrentAccount()} onClick={() => addShortcut(props)}>
        <Icon icon="shortcut" /> <span>{t("Add to Shortcuts")}</span>
      </MenuItem>
      <ServerMenuItems instance={instance} toRoute={(server) => hashtagsRoute(tags, server, onlyMedia)} />
    </MoreMenu>
  );
}

/** How the user stands to the hashtag of a page; known before the menu opens, whose items would jump otherwise. */
function useTagFacts([hashtag = "", ...others]: readonly string[], instance: string) {
  const [info, setInfo] = useState<mastodon.v1.Tag>();
  const [featured, setFeatured] = useState<readonly mastodon.v1.FeaturedTag[]>([]);
  useEffect(() => {
    // TagActions is drawn for a single tag only, so with more there is nothing to ask.
    if (!hashtag || others.length > 0) return;
    const { masto, authenticated } = clientApi({ instance });
    // What askUntilKnown returns becomes the effect's cleanup.
    return askUntilKnown(async () => {
      const { tags, featuredTags } = masto.v1;
      // Both are awaited together. A failing list of featured tags counts as empty, so following
      // can still be offered; a failing tag makes the whole attempt fail. Without a signed-in user
      // the list isn't asked for.
      const [tag, own] = await Promise.all([
        tags.$select(hashtag).fetch(),
        authenticated ? featuredTags.list().then(undefined, () => []) : [],
      ]);
      // Set before the tag, because TagActions draws nothing until info is there; its checkbox
      // then starts out right.
      setFeatured(own);
      setInfo(tag);
    });
  }, []);
  return { info, setInfo, featured, setFeatured };
}

/**
 * Derived from the hook, so a fact added there reaches TagActions without a change here.
 */
interface TagActionsProps extends ReturnType<typeof useTagFacts> {
  hashtag: string;
  instance: string;
}

/** Follows a hashtag, or shows it on the user's profile. */
function TagActions({ hashtag, instance, ...facts }: TagActionsProps) {
  const { info, setInfo, featured, setFeatured } = facts;
  const { masto, authenticated } = clientApi({ instance });
  const [isBusy, setBusy] = useState(false);
  // Has to stay below the hooks, which must run in the same order on each render.
  if (!info) return null;
  // The server may leave this out, for instance for a visitor; that counts as not following.
  const isFollowing = Boolean(info.following);
  const entry = featured.find(({ name }) => isSameTag(name, hashtag));

  // The work must handle its own errors: if it rejected, the busy state would stay and both items
  // would remain disabled. Both toggles catch theirs.
  async function run(work: () => Promise<void>) {
    setBusy(true);
    await work();
    setBusy(false);
  }

  async function toggleFollowing() {
    const tag = masto.v1.tags.$select(hashtag);
    /** When only the answer was lost, the server has done it all the same. */
    async function findDone(error: unknown): Promise<void> {
      const found = await tag.fetch();
      // isFollowing is the state before the press. If the server still reports the same, nothing
      // was done and the first error is passed on; if it differs, the change went through and the
      // error is dropped.
      if (Boolean(found.following) === Boolean(isFollowing)) throw error;
    }
    try {
      await (isFollowing ? tag.unfollow() : tag.follow()).then(undefined, findDone);
      forgetFollowedTags();
      // The state is turned over locally, since a recovered request has no answer to take it from.
      setInfo((before) => before && { ...before, following: !isFollowing });
      showToastNotice(
        isFollowing ? t("Unfollowed #{hashtag}", { hashtag }) : t("Followed #{hashtag}", { hashtag }),
      );
    } catch (error) {
      alert(error);
    }
  }

  // Reads the list afresh, because the entry held in state may be out of date.
  const findEntry = async () =>
    (await masto.v1.featuredTags.list()).find(({ name }) => isSameTag(name, hashtag));

  /** When only the answer was lost, the hashtag is on the profile already. */
  async function findFeatured(error: unknown): Promise<mastodon.v1.FeaturedTag> {
    // If this request fails too, its error takes the place of the first.
    const found = await findEntry();
    if (!found) throw error;
    return found;
  }

  async function toggleFeatured() {
    try {
      if (entry) {
        const remove = ({ id }: { id: string }) => masto.v1.featuredTags.$select(id).remove();
        // Another device may have removed the hashtag and featured it again, which gives it a new
        // id. The second function looks up that entry and removes it: with 4 gone and 5 there, 5
        // is deleted. If none is found, there is nothing left to remove.
        await removeOnce(
          () => remove(entry),
          async () => {
            const anew = await findEntry();
            if (anew) await remove(anew);
          },
        );
        // Filters by the id that the menu knew, even when the entry removed on the server had
        // another.
        setFeatured((before) => before.filter(({ id }) => id !== entry.id));
        showToastNotice(t("Unfeatured on profile"));
      } else {
        // Creating can fail although the hashtag was added; findFeatured then supplies the entry,
        // whose id a later removal needs.
        const added = await masto.v1.featuredTags.create({ name: hashtag }).then(undefined, findFeatured);
        setFeatured((before) => [...before, added]);
        showToastNotice(t("Featured on profile"));
      }
    } catch (error) {
      // Servers allow only some.
      if (entry) showToastNotice(t("Unable to unfeature on profile"));
      else tellFailure(error);
    }
  }

  // Only unfollowing asks for confirmation. Both items rest while either request runs, so the two
  // can't overlap.
  return (
    <>
      <MenuConfirm
        subMenu
        disabled={isBusy || !authenticated}
        confirm={isFollowing}
        confirmLabel={t("Unfollow #{hashtag}?", { hashtag })}
        onClick={() => void run(toggleFollowing)}
      >
        <span class="menu-row">
          <Icon icon={isFollowing ? "check-circle" : "plus"} />
          <span>{isFollowing ? t("Following…") : t("Follow")}</span>
        </span>
      </MenuConfirm>
      <MenuItem
        type="checkbox"
        checked={Boolean(entry)}
        disabled={isBusy || !authenticated}
        onClick={() => void run(toggleFeatured)}
      >
        <span>{entry ? t("Featured on profile") : t("Feature on profile")}</span>
      </MenuItem>
      <MenuDivider />
    </>
  );
}
