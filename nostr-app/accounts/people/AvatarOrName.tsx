import { useContentPolicy } from "../../providers/contexts/ContentPolicyContext.ts";
import { UserAvatar } from "./UserAvatar.tsx";
import { Username } from "./Username.tsx";
import "./AvatarOrName.css";

/** For a place that has no name beside the picture: whoever has switched pictures off reads the name. */
export function AvatarOrName({ userId, size }: { userId: string; size: "small" | "xSmall" }) {
  const { autoLoadProfilePicture } = useContentPolicy();
  if (autoLoadProfilePicture) return <UserAvatar userId={userId} size={size} />;
  return <Username userId={userId} className="name-instead" />;
}
