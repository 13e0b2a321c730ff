import { type ComponentType, createContext, type ReactElement, useContext, useState } from "react";
import { supportsHover } from "../../services/util/device.ts";
import { HoverCard } from "../../ui/menus/HoverCard.tsx";
import "./ProfileHoverCard.css";

/** What tells in short who somebody is. It knows more of people than this layer does, so it is handed in. */
export const ProfileCardContext = createContext<ComponentType<{ userId: string }> | null>(null);

interface ProfileHoverCardProps {
  userId: string;
  /** The link to the profile. */
  children: ReactElement;
}

/** Shows who somebody is while a pointer rests on the name or the picture. */
export function ProfileHoverCard({ userId, children }: ProfileHoverCardProps) {
  const Card = useContext(ProfileCardContext);
  const [hasPointer] = useState(supportsHover);
  if (!Card || !hasPointer) return children;
  return (
    <HoverCard trigger={children} className="profile-hover-card" align="start">
      <Card userId={userId} />
    </HoverCard>
  );
}
