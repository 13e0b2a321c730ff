import { OneWayDisclosure } from "../../ui/disclosures/one-way-disclosure.ts";

/** The replies of a thread that were put aside. */
export class HiddenRepliesSection extends OneWayDisclosure {
  protected override readonly blockClass = "hidden-replies-section";
  protected override readonly label = "Show more replies";
}
HiddenRepliesSection.register();
