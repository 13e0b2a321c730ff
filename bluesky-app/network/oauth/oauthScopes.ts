/** Methods by the family that their identifiers begin with; the order is the order of the scopes. */
const METHODS: [family: string, names: string][] = [
  [
    "app.bsky.actor",
    `getPreferences getProfile getProfiles getSuggestions putPreferences searchActors
     searchActorsTypeahead`,
  ],
  ["app.bsky.bookmark", "createBookmark deleteBookmark getBookmarks"],
  [
    "app.bsky.contact",
    `dismissMatch getMatches getSyncStatus importContacts removeData startPhoneVerification
     verifyPhone`,
  ],
  [
    "app.bsky.feed",
    `describeFeedGenerator getActorFeeds getActorLikes getAuthorFeed getFeed getFeedGenerator
     getFeedGenerators getFeedSkeleton getLikes getListFeed getPostThread getPosts getQuotes
     getRepostedBy getSuggestedFeeds getTimeline searchPosts sendInteractions`,
  ],
  [
    "app.bsky.graph",
    `getActorStarterPacks getBlocks getFollowers getFollows getKnownFollowers getList
     getListBlocks getListMutes getLists getListsWithMembership getMutes getRelationships
     getStarterPack getStarterPacks getStarterPacksWithMembership getSuggestedFollowsByActor
     muteActor muteActorList muteThread searchStarterPacks unmuteActor unmuteActorList
     unmuteThread`,
  ],
  ["app.bsky.labeler", "getServices"],
  [
    "app.bsky.notification",
    `getPreferences getUnreadCount listActivitySubscriptions listNotifications
     putActivitySubscription putPreferences putPreferencesV2 registerPush unregisterPush
     updateSeen`,
  ],
  [
    "app.bsky.unspecced",
    `getAgeAssuranceState getConfig getOnboardingSuggestedStarterPacks getPopularFeedGenerators
     getPostThreadOtherV2 getPostThreadV2 getSuggestedFeeds getSuggestedFeedsSkeleton
     getSuggestedStarterPacks getSuggestedStarterPacksSkeleton getSuggestedUsers
     getSuggestedUsersSkeleton getSuggestionsSkeleton getTaggedSuggestions getTrendingTopics
     getTrends getTrendsSkeleton initAgeAssurance searchActorsSkeleton searchPostsSkeleton
     searchStarterPacksSkeleton`,
  ],
  ["app.bsky.video", "getJobStatus getUploadLimits uploadVideo"],
  ["chat.bsky.actor", "deleteAccount"],
  [
    "chat.bsky.convo",
    `acceptConvo addReaction deleteMessageForSelf exportAccountData getConvo getConvoAvailability
     getConvoForMembers getLog getMessages getUnreadCounts leaveConvo listConvos muteConvo
     removeReaction sendMessage sendMessageBatch unmuteConvo updateAllRead updateRead`,
  ],
  ["chat.bsky.group", "getJoinLinkPreviews requestJoin"],
  ["com.atproto.moderation", "createReport"],
  ["com.atproto.repo", "uploadBlob"],
];

/** Asked for as well, but a session signed in before they were added stays valid without them. */
const OPTIONAL_METHODS: [family: string, names: string][] = [
  ["chat.bsky.convo", "getConvoMembers"],
  ["app.bsky.draft", "getDrafts createDraft updateDraft deleteDraft"],
  ["chat.bsky.group", "createGroup"],
  ["chat.bsky.actor", "getStatus"],
];

/** Collections whose records the client writes. */
const COLLECTIONS: [family: string, names: string][] = [
  ["app.bsky.actor", "profile status"],
  ["app.bsky.feed", "like post postgate repost threadgate"],
  ["app.bsky.graph", "block follow list listblock listitem starterpack"],
  ["app.bsky.notification", "declaration"],
  ["chat.bsky.actor", "declaration"],
];

function identifiers(families: [family: string, names: string][]): string[] {
  return families.flatMap(([family, names]) => names.split(/\s+/).map((name) => `${family}.${name}`));
}

function methodScopes(families: [family: string, names: string][]): string[] {
  return identifiers(families).map((method) => `rpc:${method}?aud=*`);
}

const optionalScopes = methodScopes(OPTIONAL_METHODS);

const scopes = [
  "atproto",
  "blob:*/*",
  ...methodScopes(METHODS),
  ...identifiers(COLLECTIONS).flatMap((collection) =>
    ["create", "update", "delete"].map((action) => `repo:${collection}?action=${action}`),
  ),
  ...optionalScopes,
];

/** Every scope that the client asks for at sign-in, separated by blanks. */
export const OAUTH_SCOPES = scopes.join(" ");
export const OAUTH_OPTIONAL_SCOPES = optionalScopes.join(" ");
