import { useContentPolicy } from "../../providers/contexts/ContentPolicyContext.ts";
import { UserAvatar } from "./UserAvatar.tsx";
import { Username } from "./Username.tsx";

/** For a place that has no name beside the picture: whoever has switched pictures off reads the name. */
export function AvatarOrName({ userId, size }: { userId: string; size: "small" | "xSmall" }) {
  const { autoLoadProfilePicture } = useContentPolicy();
  return autoLoadProfilePicture ? <UserAvatar userId={userId} size={size} /> : <Username userId={userId} />;
}
