/*
 * Draws settings rows in their variants: clickable, with a switch, disabled, stacked and
 * destructive, and then a group without a card. Nothing is stored: the switch begins as on and
 * keeps its own state from then on, and the clickable rows call a function that does nothing.
 */
import { Globe, LogOut, Palette, Server } from "lucide-react";
import { Switch } from "../../ui/controls/Switch.tsx";
import { Skeleton } from "../../ui/Skeleton.tsx";
import { SettingsGroup, SettingsSection } from "../../ui/settings/SettingsBlocks.tsx";
import { SettingsRow } from "../../ui/settings/SettingsRow.tsx";
import { Sample } from "./Sample.tsx";

/**
 * Shared by the three rows that take a click, the disabled one among them, so that they get a
 * handler without any effect.
 */
const doNothing = () => {};

/**
 * The "Autoplay" row names its switch through htmlFor, which must stay the same text as the id of
 * the Switch. If they differ, the row's label no longer belongs to the control.
 */
export function SettingsSamples() {
  return (
    <Sample title="Settings">
      <SettingsSection title="Preferences" description="They hold for this device only.">
        <SettingsRow
          icon={<Globe aria-hidden />}
          title="Language"
          trailing="English"
          chevron
          onClick={doNothing}
        />
        <SettingsRow
          icon={<Palette aria-hidden />}
          title="Autoplay"
          description="Films start without sound once they are whole in view, and stop when they leave it."
          htmlFor="kit-autoplay"
          control={<Switch id="kit-autoplay" defaultChecked />}
        />
        <SettingsRow
          icon={<Server aria-hidden />}
          title="Not available here"
          disabled
          chevron
          onClick={doNothing}
        />
        <SettingsRow layout="stacked" title="Stacked">
          <Skeleton className="kit-skeleton" />
        </SettingsRow>
        <SettingsRow icon={<LogOut aria-hidden />} title="Logout" destructive onClick={doNothing} />
      </SettingsSection>
      <SettingsGroup title="Without a card">What stands here has no frame.</SettingsGroup>
    </Sample>
  );
}
