/*
 * Gathers the sample groups on one scrolling page, so that a change to a shared control can be
 * seen in all its uses at once. The page holds no state: index and ref go straight on to the
 * layout, and each group looks after itself. The browser test opens this page, so a group added
 * here comes under its layout and accessibility checks too.
 */
import { SecondaryPageLayout } from "../../ui/navigation/SecondaryPageLayout.tsx";
import type { SecondaryPageProps } from "../navigation/routes.tsx";
import { AccountSamples } from "./AccountSamples.tsx";
import { ColorSamples } from "./ColorSamples.tsx";
import { ButtonSamples, ChoiceSamples, FieldSamples } from "./ControlSamples.tsx";
import { ListSamples } from "./ListSamples.tsx";
import { NavigationSamples } from "./NavigationSamples.tsx";
import { OverlaySamples } from "./OverlaySamples.tsx";
import { PeopleSamples } from "./PeopleSamples.tsx";
import { DrawingSamples, ImageSamples } from "./PictureSamples.tsx";
import { SettingsSamples } from "./SettingsSamples.tsx";
import "./KitPage.css";

/** All that screens are made of, in all its states. Only the practice build shows it, at "/kit". */
export function KitPage({ index, ref }: SecondaryPageProps) {
  // The test finds its groups by class names such as kit-samples, so renaming them here would
  // narrow its checks.
  return (
    <SecondaryPageLayout index={index} ref={ref} title="Kit" displayScrollToTopButton>
      <div className="kit">
        <div className="kit-samples">
          <NavigationSamples />
          <ButtonSamples />
          <FieldSamples />
          <ChoiceSamples />
          <ListSamples />
          <OverlaySamples />
          <SettingsSamples />
          <ImageSamples />
          <DrawingSamples />
          <PeopleSamples />
          <AccountSamples />
          <ColorSamples />
        </div>
      </div>
    </SecondaryPageLayout>
  );
}
