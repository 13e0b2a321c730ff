import { ApiError, getServerMessage, isUnanswered, SignedOutError } from "../../../network/api.ts";

type Texts = Readonly<Record<string, string>>;

const CREATE_CHAT_ERROR_TOASTS: Texts = {
  AccountSuspended: "Suspended accounts cannot participate in chat.",
  BlockedActor: "This user has blocked you and cannot be messaged.",
  BlockedSubject: "You have blocked this user. Unblock them to start a chat.",
  MessagesDisabled: "This user has disabled chat and cannot be messaged.",
  NotFollowedBySender: "This user can't be messaged: you don't follow each other.",
  RecipientNotFound: "Unable to find the selected recipient.",
};
const CREATE_GROUP_ERROR_TOASTS: Texts = {
  AccountSuspended: "Suspended accounts cannot participate in a group chat.",
  BlockedActor: "One of the selected recipients has blocked you and cannot be messaged.",
  BlockedSubject: "You have blocked one of the selected recipients.",
  NewAccountCannotCreateGroup: "You cannot create a group chat yet.",
  NotFollowedBySender: "One of the selected recipients can't be added: you don't follow each other.",
  RecipientNotFound: "Unable to find a selected recipient.",
  UserForbidsGroups: "One of the selected recipients does not allow group chats.",
};

function getErrorToastMessage(error: unknown, texts: Texts, otherwise: string): string {
  if (error instanceof TypeError || isUnanswered(error))
    return "A network error occurred. Please check your internet connection.";
  if (error instanceof SignedOutError) return error.message;
  const name = error instanceof ApiError ? (error.data?.error ?? "") : "";
  if (Object.hasOwn(texts, name)) return texts[name] ?? otherwise;
  // Some servers give their reason in words only. Whoever isn't told it tries again and again.
  const reason = error instanceof ApiError && error.status < 500 && getServerMessage(error);
  return reason ? `The chat couldn't be started (${reason})` : otherwise;
}

export const createChatErrorToastMessage = (error: unknown): string =>
  getErrorToastMessage(
    error,
    CREATE_CHAT_ERROR_TOASTS,
    "An issue occurred starting the chat, please try again.",
  );

export const createGroupErrorToastMessage = (error: unknown): string =>
  getErrorToastMessage(
    error,
    CREATE_GROUP_ERROR_TOASTS,
    "An issue occurred starting the group chat, please try again.",
  );
