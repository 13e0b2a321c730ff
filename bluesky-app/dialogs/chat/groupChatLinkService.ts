/*
 * Turns a press on a group invitation's button into an action: copying the link, opening the chat,
 * asking to join, or telling that a request is pending. handleAction picks the action and loads
 * the menu or dialog code only when it is needed; joining goes on in handleJoinChatModalSubmit
 * once the dialog is confirmed. That method tells of success and failure by toast and also passes
 * the failure on to the dialog.
 */
import { isAvailableJoinLinkPreview } from "../../core/dataHelpers.ts";
import { getPermalinkOrigin, linkToConvo } from "../../core/navigation.ts";
import { showToast } from "../../core/page/toasts.ts";
import type { Router } from "../../core/router.ts";
import { withModule } from "../../core/utils.ts";
import type { JoinLinkPreview } from "../../core/wire.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import { ApiError, explainWayOut } from "../../network/api.ts";

type Joinable = Extract<JoinLinkPreview, { requireApproval: boolean }>;
type JoinAnswer = Awaited<ReturnType<DataLayer["mutations"]["requestJoinGroupChat"]>>;

const REQUEST_SENT = "Request sent — the group owner will review your request.";
const JOINED = "Joined group chat";

/** By the service's names: none of them is mended by another try. */
const JOIN_REFUSALS: Readonly<Record<string, string>> = {
  ConvoLocked: "The group is locked.",
  FollowRequired: "Only people whom the group owner follows can join.",
  InvalidCode: "This invitation doesn't exist any more.",
  LinkDisabled: "The group owner has switched this invitation off.",
  MemberLimitReached: "The group is full.",
  UserKicked: "You have been removed from this group.",
};

function explainJoinFailure(error: unknown): string {
  const name = error instanceof ApiError ? (error.data?.error ?? "") : "";
  // Object.hasOwn keeps a name such as "toString" from matching something the table merely
  // inherits.
  const refusal = Object.hasOwn(JOIN_REFUSALS, name) ? JOIN_REFUSALS[name] : null;
  // The most exact advice wins: "MemberLimitReached" gives "The group is full.", while a plain 502
  // has no entry and ends at "Please try again."
  return refusal ?? explainWayOut(error) ?? "Please try again.";
}

/** Does what the button of a group chat's invitation offers. */
export class GroupChatLinkService {
  readonly dataLayer: DataLayer;
  readonly router: Pick<Router, "go">;

  constructor(dataLayer: DataLayer, router: Pick<Router, "go">) {
    this.dataLayer = dataLayer;
    this.router = router;
  }

  handleAction(actionType: string, preview: JoinLinkPreview): void {
    if (!isAvailableJoinLinkPreview(preview)) return;
    const publicLink = `${getPermalinkOrigin()}/chat/${preview.code}`;
    // Copying is handled ahead of the sign-in check, so signed-out visitors can copy too; their
    // other actions all open the public link.
    if (actionType === "copy") {
      void withModule(
        () => import("../../ui/menus/menus.ts"),
        ({ copyToClipboard }) => copyToClipboard(publicLink, "Copied to clipboard"),
      );
      return;
    }
    if (!this.dataLayer.isAuthenticated) {
      window.open(publicLink, "_blank", "noopener");
      return;
    }
    switch (actionType) {
      case "open": {
        const convoId = preview.convo?.id ?? preview.convoId;
        if (convoId) void this.router.go(linkToConvo(convoId));
        break;
      }
      case "join":
      case "request":
        void withModule(
          () => import("./joinChatModal.ts"),
          ({ JoinChatModal }) =>
            JoinChatModal.open({ preview, onSubmit: () => this.handleJoinChatModalSubmit(preview) }),
        );
        break;
      case "requested":
        void withModule(
          () => import("../../ui/modals/alertModal.ts"),
          ({ alertModal }) =>
            alertModal("The group owner will review your request.", { title: "Request pending" }),
        );
    }
  }

  async handleJoinChatModalSubmit({
    code,
    requireApproval,
  }: Pick<Joinable, "code" | "requireApproval">): Promise<JoinAnswer> {
    // Remembered before the request starts, to tell afterwards whether the user is still on the
    // same page.
    const { href } = window.location;
    let answer: JoinAnswer;
    try {
      answer = await this.dataLayer.mutations.requestJoinGroupChat(code);
    } catch (error) {
      console.error("Failed to join the group chat", error);
      showToast(`Could not send join request. ${explainJoinFailure(error)}`, { style: "error" });
      // The toast alone isn't enough: onSubmit has to reject for the dialog to keep its question
      // open.
      throw error;
    }
    // The owner may have changed who is let in since the invitation was drawn.
    const { status = requireApproval ? "pending" : "joined", convo } = answer;
    // Whatever status isn't "joined" is told as a sent request.
    showToast(status === "joined" ? JOINED : REQUEST_SENT, { style: "success" });
    // Whoever has gone on to another page meanwhile stays there.
    const isWaiting = window.location.href === href;
    // This asks answer.status, not the status filled in above. An empty answer to an invitation
    // without approval therefore says "Joined group chat" but leaves the user on the page.
    if (isWaiting && answer.status === "joined" && convo?.id) void this.router.go(linkToConvo(convo.id));
    return answer;
  }
}
