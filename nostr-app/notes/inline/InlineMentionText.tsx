import { SimpleUsername } from "../../accounts/people/SimpleUsername.tsx";

/** A person's name within a text that can't be pressed. */
export const InlineMentionText = ({ userId, className }: { userId: string; className?: string }) => (
  <SimpleUsername userId={userId} showAt withoutSkeleton className={className} />
);
