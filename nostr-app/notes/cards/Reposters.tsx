import { Repeat2 } from "lucide-react";
import { useState } from "react";
import { AvatarOrName } from "../../accounts/people/AvatarOrName.tsx";
import { Username } from "../../accounts/people/Username.tsx";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import { Popover, PopoverContent, PopoverTrigger } from "../../ui/menus/Popover.tsx";
import "./Reposters.css";

interface RepostersProps {
  /** The most interesting first. */
  reposters: readonly string[];
  className?: string;
}

/** Up to so many are all named; of more, one name fewer and how many the others are. */
const MAX_NAMES = 3;

/** Who has passed a note on. */
export function Reposters({ reposters, className }: RepostersProps) {
  const t = useMessages();
  if (reposters.length === 0) return null;
  const named = reposters.length > MAX_NAMES ? reposters.slice(0, MAX_NAMES - 1) : reposters;
  const others = reposters.slice(named.length);
  return (
    <div className={joinClasses("reposters", className)}>
      <Repeat2 aria-hidden />
      {named.map((pubkey, index) => (
        <span key={pubkey} className="reposter">
          <Username userId={pubkey} className="reposter-name" />
          {index < named.length - 1 && ","}
        </span>
      ))}
      {others.length > 0 && <Others pubkeys={others} />}
      <span>{t("reposted")}</span>
    </div>
  );
}

function Others({ pubkeys }: { pubkeys: readonly string[] }) {
  const t = useMessages();
  const [isOpen, setIsOpen] = useState(false);
  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <PopoverTrigger className="reposter-others">
        {t("and {{x}} others", { x: pubkeys.length })}
      </PopoverTrigger>
      <PopoverContent className="reposter-avatars">
        {isOpen && pubkeys.map((pubkey) => <AvatarOrName key={pubkey} userId={pubkey} size="small" />)}
      </PopoverContent>
    </Popover>
  );
}
