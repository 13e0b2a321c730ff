/*
 * Shows one post with the posts above it and the replies below. The route's handle becomes a DID
 * and then an address, by which the thread is read from the store; until it arrives, a copy of the
 * post from elsewhere stands in. An effect redraws the screen whenever a signal it read changes,
 * and each drawing schedules the next round of replies and posts above, until none wait. Meanwhile
 * the focused post is held in its place, unless the reader returns to a position of their own.
 */
import { html, nothing, render } from "lit-html";
import { formatHandle, getReplyRootFromPost, isPostView } from "../../core/dataHelpers.ts";
import { showToast } from "../../core/page/toasts.ts";
import { bindPageTitle, onPageHide, onPageShow, pageEffect } from "../../core/router.ts";
import { ReactiveStore, Signal, untrack } from "../../core/signals.ts";
import type { PostView } from "../../core/wire.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import type { HydratedThread } from "../../dataLayer/derived.ts";
import { OPENING_FAILED } from "../../dialogs/composer/postComposerService.ts";
import { headerTemplate } from "../../ui/controls/header.ts";
import { type LoadErrorOptions, loadErrorTemplate } from "../../ui/controls/loadError.ts";
import type { ScreenCall, ViewContext } from "../../viewContext.ts";
import { IdleWork } from "../shared/idle.ts";
import { type PagePresence, watchPresence } from "../shared/pagePresence.ts";
import { FocusedPostPin } from "./pinFocusedPost.ts";
import { isPostNotFound } from "./postNotFound.ts";
import {
  countWaitingParents,
  type ThreadOptions,
  threadSkeletonTemplate,
  threadTemplate,
} from "./threadTemplates.ts";

/** So many chains of replies are drawn in one go: hundreds would hold up the post that they answer. */
const CHAINS_AT_ONCE = 20;
/**
 * Passed along as the timeout of the idle work, so that a busy page doesn't put off the next round
 * for long.
 */
const MAX_CHAINS_DELAY_MS = 200;

/**
 * While prefill is "post" or "quote", the thread holds nothing but the post itself; null means
 * that the thread has been loaded.
 */
interface ShownThread {
  thread: HydratedThread;
  prefill: ThreadOptions["prefill"];
}

/** The post on the screen and what is around it; until that has come, whatever is known of the post already. */
class PostThreadState extends ReactiveStore {
  readonly $postThread: Signal.Computed<ShownThread | null>;
  $maxChainCount = new Signal.State(CHAINS_AT_ONCE);

  constructor(postUri: string, { derived }: DataLayer) {
    super("postThreadView");
    // The sources are tried from the fullest to the poorest: the thread, the post, then the copy
    // embedded in a post that quotes it. As this is computed, the screen moves on by itself once a
    // better one is filled.
    this.$postThread = new Signal.Computed(() => {
      const thread = derived.$hydratedPostThreads.get(postUri);
      if (thread) return { thread, prefill: null };
      const post = derived.$hydratedPosts.get(postUri);
      if (post) return { thread: { post }, prefill: "post" };
      const quotedPost = derived.$hydratedEmbeddedPosts.get(postUri);
      return quotedPost && { thread: { post: quotedPost }, prefill: "quote" };
    });
  }

  getMainPost(): PostView | null {
    const thread = this.$postThread.get()?.thread;
    // A blocked or missing post has no "post" member, as the node itself says what is wrong. Such
    // a node is no post view, and the result is null.
    const post = thread && "post" in thread ? thread.post : thread;
    return isPostView(post) ? post : null;
  }
}

function errorTemplate(error: unknown, options: LoadErrorOptions = {}) {
  return loadErrorTemplate(isPostNotFound(error) ? "Post not found" : "Error loading thread", {
    error,
    ...options,
  });
}

const screenTemplate = (content: unknown) => html`<div id="post-detail-view">
  ${headerTemplate({ title: "Post" })}
  <main>${content}</main>
</div>`;

/** One post and the conversation around it. */
export async function postThreadView(call: ScreenCall): Promise<void> {
  const { root, params, context } = call;
  const { handleOrDid = "", rkey } = params;
  // A DID is used as it is; a handle has to be looked up first, and null means that it leads to
  // nobody.
  const authorDid = handleOrDid.startsWith("did:")
    ? handleOrDid
    : await context.identityResolver.resolveHandle(handleOrDid);
  if (authorDid === null) {
    pageEffect(root, () => render(screenTemplate(loadErrorTemplate("Post not found")), root));
  } else {
    showThread(call, `at://${authorDid}/app.bsky.feed.post/${rkey}`);
  }
}

function showThread({ root, router, context }: ScreenCall, postUri: string): void {
  const { dataLayer, isAuthenticated, pluginService, interactionHandlers } = context;
  const { derived, requests } = dataLayer;
  // The same key is used for reading the status and for trying again, so it has to match the one
  // that the request writes.
  const statusId = `loadPostThread-${postUri}`;
  const state = new PostThreadState(postUri, dataLayer);
  const presence = watchPresence(root);
  const focusedPost = new FocusedPostPin(root);
  const drawingChains = new IdleWork();

  function contentTemplate(): unknown {
    const shown = state.$postThread.get();
    const currentUser = derived.$currentUser.get();
    const { error, loading } = requests.statusStore.$statuses.get(statusId);
    const failure = error
      ? errorTemplate(error, { isRetrying: loading, onRetry: () => requests.tryAgain(statusId) })
      : nothing;
    // With nothing to show, an error takes the whole screen. With a thread or a prefilled post, it
    // goes below the content instead.
    if (!shown) return error ? failure : threadSkeletonTemplate();
    // What is there to read stays, unless it is gone.
    if (isPostNotFound(error)) return failure;
    // An exception while the thread is put together would otherwise leave the effect without
    // anything to render.
    try {
      return html`${threadTemplate({
        ...shown,
        maxChainCount: state.$maxChainCount.get(),
        postUri,
        currentUser,
        currentUserDid: derived.$currentUserDid.get(),
        isAuthenticated,
        pluginService,
        postInteractionHandler: interactionHandlers.postInteractionHandler,
        onClickReply: () => {
          composeReply(
            untrack(() => state.getMainPost()),
            { context, presence },
          ).catch((failure: unknown) => {
            console.error("Could not open the composer", failure);
            showToast(OPENING_FAILED, { style: "error" });
          });
        },
        onLosePost: () => {
          if (presence.isPresent) router.back();
        },
      })}${failure}`;
    } catch (failure) {
      console.error("[thread] could not draw the thread", failure);
      return errorTemplate(failure);
    }
  }

  // Each round leads to the next: raising the limit redraws the screen, and the drawing calls this
  // again. With 45 replies and few posts above, the limit goes 20, 40, 60 and stops there, as 60
  // covers them all.
  function scheduleMoreChains(): void {
    // Read without tracking, as this runs inside the drawing effect and is only to look at the
    // state.
    const thread = untrack(() => state.$postThread.get()?.thread);
    if (!thread) return;
    // Counts every reply that was sent, also hidden and unreadable ones, so it is never less than
    // the number of chains and hidden replies to draw.
    const replyCount = ("replies" in thread && thread.replies?.length) || 0;
    const maxChainCount = untrack(() => state.$maxChainCount.get());
    const hasWaitingParents = countWaitingParents({ thread, maxChainCount }) > 0;
    if (maxChainCount >= replyCount && !hasWaitingParents) return;
    // The limit is taken from the time of scheduling, so running this twice would set the same
    // value again. The pin is needed only if posts are added above; replies below don't move the
    // focused post.
    const drawMore = () => {
      state.$maxChainCount.set(maxChainCount + CHAINS_AT_ONCE);
      if (hasWaitingParents) focusedPost.keepPinned();
    };
    drawingChains.schedule(drawMore, { timeoutMs: MAX_CHAINS_DELAY_MS });
  }

  bindPageTitle(root, () => {
    const post = state.getMainPost();
    return post ? `Post by ${formatHandle(post.author)}` : null;
  });
  pageEffect(root, () => {
    render(screenTemplate(contentTemplate()), root);
    scheduleMoreChains();
    // A prefilled post has nothing above it yet, so pinning waits for the loaded thread. Without
    // any content the comparison is with undefined, and fails too.
    const isComplete = state.$postThread.get()?.prefill === null;
    if (isComplete) focusedPost.pinFirst();
  });
  // A hidden page draws no further rounds; a later drawing schedules them again.
  onPageHide(root, () => drawingChains.cancel());
  // Both ways end with a new request for the thread, while what the store holds is already on the
  // screen.
  onPageShow(root, ({ action, scrollY }) => {
    if (action === "restore") {
      // The pin has to go before the scrolling, or it could pull the reader back to the focused
      // post.
      focusedPost.letGo();
      window.scrollTo({ top: scrollY, behavior: "instant" });
    } else {
      focusedPost.pin();
    }
    // The status holds the failure, and the screen shows it.
    requests
      .loadPostThread(postUri)
      .catch((error: unknown) => console.warn("[thread] could not load", error));
  });
}

async function composeReply(
  replyTo: PostView | null,
  { context, presence }: { context: ViewContext; presence: PagePresence },
): Promise<void> {
  const { derived, declarative } = context.dataLayer;
  if (!replyTo) return;
  // The current user may still have to be loaded, and the reader can leave in the meantime. That
  // is why presence is checked after this wait, and no composer opens over another page.
  const currentUser = untrack(() => derived.$currentUser.get()) ?? (await declarative.ensureCurrentUser());
  if (!presence.isPresent) return;
  // A reply names the first post of the conversation as well as the one it answers.
  const reference = getReplyRootFromPost(replyTo);
  const root = untrack(() => derived.$hydratedPosts.get(reference.uri));
  // Of a root that is not to be read, a reply still needs the reference, and nothing else.
  const replyRoot = isPostView(root) ? root : (reference as PostView);
  void context.postComposerService?.composePost({ currentUser, replyTo, replyRoot });
}
