import { Check, Columns2, Monitor, Moon, PanelLeft, Rows2, Rows4, Sun } from "lucide-react";
import type { Ref } from "react";
import { useContentPolicy } from "../../../providers/contexts/ContentPolicyContext.ts";
import { useScreenSize } from "../../../providers/contexts/ScreenSizeContext.ts";
import { useTheme } from "../../../providers/contexts/ThemeContext.ts";
import { useUserPreferences } from "../../../providers/contexts/UserPreferencesContext.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { NotificationListStyle, ProfilePictureAutoLoadPolicy } from "../../../services/constants/policies.ts";
import {
  isPrimaryColorKey,
  PRIMARY_COLORS,
  type PrimaryColor,
} from "../../../services/constants/primaryColors.ts";
import type { ThemeSetting } from "../../../services/settings/appearanceSettings.ts";
import type { PageHandle } from "../../../ui/navigation/PrimaryPageContext.ts";
import { SecondaryPageLayout } from "../../../ui/navigation/SecondaryPageLayout.tsx";
import { SettingsPageContainer } from "../../../ui/settings/SettingsBlocks.tsx";
import { OptionTiles, type TileOption } from "./OptionTiles.tsx";

const THEME_OPTIONS: TileOption<ThemeSetting>[] = [
  { value: "system", label: "System", picture: <Monitor aria-hidden /> },
  { value: "light", label: "Light", picture: <Sun aria-hidden /> },
  { value: "dark", label: "Dark", picture: <Moon aria-hidden /> },
  { value: "pure-black", label: "Pure Black", picture: <Moon aria-hidden fill="currentColor" /> },
];
const COLUMN_LAYOUT_OPTIONS: TileOption<boolean>[] = [
  { value: false, label: "Two-column", picture: <Columns2 aria-hidden /> },
  { value: true, label: "Single-column", picture: <PanelLeft aria-hidden /> },
];
const NOTIFICATION_LIST_STYLE_OPTIONS: TileOption<NotificationListStyle>[] = [
  { value: NotificationListStyle.DETAILED, label: "Detailed", picture: <Rows2 aria-hidden /> },
  { value: NotificationListStyle.COMPACT, label: "Compact", picture: <Rows4 aria-hidden /> },
];

interface AppearanceSettingsPageProps {
  ref: Ref<PageHandle>;
  index: number;
}

/** How the client looks on this device. Every choice shows at once. */
export function AppearanceSettingsPage(props: AppearanceSettingsPageProps) {
  const t = useMessages();
  const { isSmallScreen } = useScreenSize();
  const { enableSingleColumnLayout, updateEnableSingleColumnLayout } = useUserPreferences();
  const { notificationListStyle, updateNotificationListStyle } = useUserPreferences();
  return (
    <SecondaryPageLayout {...props} title={t("Appearance")}>
      <SettingsPageContainer className="appearance-settings">
        <ThemeTiles />
        <PrimaryColorTiles />
        {!isSmallScreen && (
          <OptionTiles
            title={t("Column layout")}
            value={enableSingleColumnLayout}
            onChange={updateEnableSingleColumnLayout}
            options={COLUMN_LAYOUT_OPTIONS}
          />
        )}
        <OptionTiles
          title={t("Notification list style")}
          value={notificationListStyle}
          onChange={updateNotificationListStyle}
          options={NOTIFICATION_LIST_STYLE_OPTIONS}
        />
        <AvatarTiles />
      </SettingsPageContainer>
    </SecondaryPageLayout>
  );
}

function ThemeTiles() {
  const t = useMessages();
  const { themeSetting, setThemeSetting } = useTheme();
  return (
    <OptionTiles
      title={t("Theme")}
      layout="wide"
      value={themeSetting}
      onChange={setThemeSetting}
      options={THEME_OPTIONS}
    />
  );
}

function PrimaryColorTiles() {
  const t = useMessages();
  const { primaryColor, setPrimaryColor } = useTheme();
  return (
    <OptionTiles
      title={t("Primary color")}
      layout="swatches"
      value={primaryColor}
      onChange={setPrimaryColor}
      options={Object.keys(PRIMARY_COLORS)
        .filter(isPrimaryColorKey)
        .map((key) => ({
          value: key,
          label: PRIMARY_COLORS[key].name,
          picture: <ColorSwatch color={PRIMARY_COLORS[key]} />,
        }))}
    />
  );
}

const ColorSwatch = ({ color: { light } }: { color: PrimaryColor }) => (
  <span
    className="color-swatch"
    style={{ background: `hsl(${light.primary})`, color: `hsl(${light["primary-foreground"]})` }}
  >
    <Check aria-hidden />
  </span>
);

function AvatarTiles() {
  const t = useMessages();
  const { profilePictureAutoLoadPolicy, setProfilePictureAutoLoadPolicy } = useContentPolicy();
  const { ALWAYS, NEVER } = ProfilePictureAutoLoadPolicy;
  return (
    <OptionTiles
      title={t("Show avatars")}
      value={profilePictureAutoLoadPolicy}
      onChange={setProfilePictureAutoLoadPolicy}
      options={[
        { value: ALWAYS, label: "Show", picture: <ListRowPreview hasAvatar /> },
        { value: NEVER, label: "Hide", picture: <ListRowPreview /> },
      ]}
    />
  );
}

/** The row of a list in miniature. */
const ListRowPreview = ({ hasAvatar = false }: { hasAvatar?: boolean }) => (
  <span className="avatar-preview" aria-hidden>
    {hasAvatar && <i />}
    <span>
      <i />
      <i />
    </span>
  </span>
);
