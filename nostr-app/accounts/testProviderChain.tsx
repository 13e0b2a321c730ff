/*
 * Mounts the client's real providers around a single hook, so that a test can read and change what
 * screens get from their contexts without drawing a screen. `startProviders` first prepares the
 * shared services, then renders `useAll` inside `Chain` and hands out ways to read the result, to
 * act and to log in. Those services are singletons that outlive the rendered tree, so the accounts
 * left in them are removed when the test ends.
 */
import { nsecEncode } from "nostr-tools/nip19";
import { generateSecretKey } from "nostr-tools/pure";
import { type ReactNode, useContext } from "react";
import { onTestFinished, vi } from "vitest";
import { renderHook } from "vitest-browser-react";
import { ContentPolicyProvider } from "../providers/ContentPolicyProvider.tsx";
import { useFavoriteRelays } from "../providers/contexts/FavoriteRelaysContext.ts";
import { useFeed } from "../providers/contexts/FeedContext.ts";
import { useFollowList } from "../providers/contexts/FollowListContext.ts";
import { useMuteList } from "../providers/contexts/MuteListContext.ts";
import { NotificationsSeenAtContext, useNostr } from "../providers/contexts/NostrContext.ts";
import { usePinnedUsers } from "../providers/contexts/PinnedUsersContext.ts";
import { useUserTrust } from "../providers/contexts/UserTrustContext.ts";
import { DeletedEventProvider } from "../providers/DeletedEventProvider.tsx";
import { FavoriteRelaysProvider } from "../providers/favoriteRelays/FavoriteRelaysProvider.tsx";
import { FeedProvider } from "../providers/feed/FeedProvider.tsx";
import { FollowListProvider } from "../providers/follow/FollowListProvider.tsx";
import { MuteListProvider } from "../providers/muteList/MuteListProvider.tsx";
import { PinnedUsersProvider } from "../providers/PinnedUsersProvider.tsx";
import { ScreenSizeProvider } from "../providers/ScreenSizeProvider.tsx";
import { UserTrustProvider } from "../providers/trust/UserTrustProvider.tsx";
import { UserPreferencesProvider } from "../providers/UserPreferencesProvider.tsx";
import { clientService, localStorageService } from "../services/singletons.ts";
import { NostrProvider } from "./NostrProvider.tsx";

/**
 * A provider can read only the contexts of those around it, so the order of nesting counts:
 * `FeedProvider` is innermost and can use all the others, while `ScreenSizeProvider` can use none
 * of them.
 */
function Chain({ children }: { children: ReactNode }) {
  return (
    <ScreenSizeProvider>
      <UserPreferencesProvider>
        <ContentPolicyProvider>
          <DeletedEventProvider>
            <NostrProvider>
              <FavoriteRelaysProvider>
                <FollowListProvider>
                  <MuteListProvider>
                    <UserTrustProvider>
                      <PinnedUsersProvider>
                        <FeedProvider>{children}</FeedProvider>
                      </PinnedUsersProvider>
                    </UserTrustProvider>
                  </MuteListProvider>
                </FollowListProvider>
              </FavoriteRelaysProvider>
            </NostrProvider>
          </DeletedEventProvider>
        </ContentPolicyProvider>
      </UserPreferencesProvider>
    </ScreenSizeProvider>
  );
}

/**
 * Called as a hook within `Chain`, so a change in one of these contexts renders it again and
 * leaves a new object in `result.current`.
 */
const useAll = () => ({
  nostr: useNostr(),
  notificationsSeenAt: useContext(NotificationsSeenAtContext),
  favorites: useFavoriteRelays(),
  followList: useFollowList(),
  muteList: useMuteList(),
  trust: useUserTrust(),
  pinnedUsers: usePinnedUsers(),
  feed: useFeed(),
});

/** What the screens of a page get from their providers. Its accounts go with the test. */
export async function startProviders(relays: { url: string }[]) {
  // Stands before hydration and the first render, so that a provider that asks for the default
  // relays while mounting already gets those of the test.
  vi.spyOn(localStorageService, "getDefaultRelayUrls").mockReturnValue(relays.map(({ url }) => url));
  clientService.setAllowInsecure(true);
  await localStorageService.hydrate();
  const { result, act } = await renderHook(useAll, { wrapper: Chain });
  // The last wait holds the test open until the service reports its secrets as saved, so that this
  // work does not run on into the next test.
  onTestFinished(async () => {
    for (const account of localStorageService.getAccounts()) localStorageService.removeAccount(account);
    await localStorageService.secretsSaved();
  });
  return {
    // A function and not a value, because each render replaces `result.current`: what an earlier
    // call gave can be out of date.
    get: () => result.current,
    act,
    // `nsecLogin` is given the key as nsec text, hence the encoding. Without an argument, each
    // call logs in with a new random key.
    logIn: (secretKey = generateSecretKey()) => result.current.nostr.nsecLogin(nsecEncode(secretKey)),
  };
}
