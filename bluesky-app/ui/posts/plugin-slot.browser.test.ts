/*
 * Checks how a slot shows content from plugins that answer late, out of order, with nothing or
 * with an error. Each test registers fake plugins with a real dispatcher, mounts a slot and then
 * settles the answers by hand. The helpers read the shared dispatcher, which is replaced before
 * each test, so they must be called inside one.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import "../../styles/plugins.css";
import "../../styles/post.css";
import { PluginSlotDispatcher } from "../../plugins/contributions/pluginSlotDispatcher.ts";
import { PluginRenderer } from "../../plugins/drawing/pluginRenderer.ts";
import { frames, makePluginService } from "../testKit.ts";
import { PluginSlot } from "./plugin-slot.ts";

const place = document.createElement("div");
let dispatcher = new PluginSlotDispatcher();

/** A plugin whose answers the test gives, in any order. */
function addPlugin(pluginId: string, cacheKey: string[] | null = null) {
  // One resolver for each request, in order of asking: answer(1, tree) settles the second. An
  // index that was not asked for yet does nothing, so a test must first be sure that the request
  // was made.
  const answers: ((tree: unknown) => void)[] = [];
  const asked: unknown[] = [];
  const unload = dispatcher.register({
    pluginId,
    name: "badges",
    cacheKey,
    invoke: (context) => {
      asked.push(context);
      return new Promise((resolve) => answers.push(resolve));
    },
  });
  return { asked, answer: (index: number, tree: unknown) => answers[index]?.(tree), unload };
}
const badge = (text: string) => ({ tag: "b", text });

function addSlot(did = "ann"): PluginSlot {
  const slot = new PluginSlot();
  // Must be set before the slot is appended, since mounting without a service throws. The
  // attributes set before mounting cause no request of their own.
  slot.pluginService = makePluginService({
    $slots: dispatcher.$slots,
    getSlotRegistrations: (name) => dispatcher.getRegistrations(name),
    getRenderer: (pluginId) => new PluginRenderer({ handleNodeEvent: () => {} }, pluginId),
  });
  slot.setAttribute("name", "badges");
  slot.setAttribute("context-did", did);
  place.append(slot);
  return slot;
}
const expectText = (slot: Element, text: string) => vi.waitFor(() => expect(slot.textContent).toBe(text));

beforeEach(() => {
  dispatcher = new PluginSlotDispatcher();
  document.body.append(place);
});
// Taking the slots out also ends their subscriptions to the dispatcher of this test.
afterEach(() => place.replaceChildren());

test("each plugin's content shows when it comes, in the order in which the plugins began", async () => {
  const [silent, slow, quick] = [addPlugin("silent"), addPlugin("slow"), addPlugin("quick")];
  const slot = addSlot();
  // No wait is needed, because mounting calls the plugins synchronously and answer 0 exists by
  // now.
  quick.answer(0, badge("quick"));
  await expectText(slot, "quick");
  // One that starts only now takes nothing away from those that are still to answer, nor they from it.
  const late = addPlugin("late");
  await vi.waitFor(() => expect(late.asked).toEqual([{ did: "ann" }]));
  late.answer(0, badge("late"));
  await expectText(slot, "quicklate");
  slow.answer(0, badge("slow"));
  await expectText(slot, "slowquicklate");
  quick.unload?.();
  await expectText(slot, "slowlate");
  // The arrival of one plugin and the departure of another made the slot look through its list
  // again, yet neither of these was asked a second time.
  expect([silent, slow].map(({ asked }) => asked.length)).toEqual([1, 1]);
});

// The requests are numbered 0 for ann, 1 for bob, 2 for eve and 3 for the refresh.
test("one person's content never stands beside another", async () => {
  const plugin = addPlugin("p");
  const slot = addSlot("ann");
  plugin.answer(0, badge("of ann"));
  await expectText(slot, "of ann");
  slot.setAttribute("context-did", "bob");
  // Read without waiting: the old content has to go in the same step as the attribute change, not
  // when the next answer comes.
  expect(slot.textContent).toBe("");
  slot.setAttribute("context-did", "eve");
  plugin.answer(1, badge("of bob"));
  // Gives a wrongly accepted answer time to appear; an immediate check would pass even if bob's
  // content were drawn a moment later.
  await frames();
  expect(slot.textContent).toBe("");
  plugin.answer(2, badge("of eve"));
  await expectText(slot, "of eve");
  // While a refresh is on its way the old content of the same person stays.
  dispatcher.refresh("p", "badges", null);
  await vi.waitFor(() => expect(plugin.asked).toHaveLength(4));
  expect(slot.textContent).toBe("of eve");
  plugin.answer(3, null);
  await expectText(slot, "");
});

test("a field in use stays in use while another plugin draws anew", async () => {
  const [other, form] = [addPlugin("other"), addPlugin("form")];
  const slot = addSlot();
  other.answer(0, badge("1"));
  form.answer(0, { tag: "input", attrs: { type: "text" } });
  await vi.waitFor(() => expect(slot.children).toHaveLength(2));
  const input = slot.querySelector("input") as HTMLInputElement;
  await userEvent.fill(input, "typed");
  dispatcher.refresh("other", "badges", null);
  await vi.waitFor(() => expect(other.asked).toHaveLength(2));
  // Another tag than before, so the neighbour's element changes in kind and not just in its text.
  other.answer(1, { tag: "i", text: "2" });
  await expectText(slot, "2");
  expect(document.activeElement).toBe(input);
  expect(input.value).toBe("typed");
});

// The cache key names the field did, so both slots, made for ann, share one stored answer.
test("a known answer shows at once, and a slot put in anew asks again", async () => {
  const plugin = addPlugin("p", ["did"]);
  const first = addSlot();
  plugin.answer(0, badge("known"));
  await expectText(first, "known");
  expect(addSlot().textContent).toBe("known");
  // This also takes the first slot out for a moment and puts it back. It forgets its contents on
  // the way and gets them from the stored answer, which is why the plugin still counts one
  // request.
  place.replaceChildren(first);
  expect(first.textContent).toBe("known");
  expect(plugin.asked).toEqual([{ did: "ann" }]);
});

test("a failing plugin shows nothing and takes nothing from the others", async () => {
  // Keeps the expected error out of the test output and records it for the check below.
  const logged = vi.spyOn(console, "error").mockImplementation(() => {});
  dispatcher.register({ pluginId: "bad", name: "badges", invoke: () => Promise.reject(new Error("no")) });
  const good = addPlugin("good");
  const slot = addSlot();
  good.answer(0, badge("good"));
  await expectText(slot, "good");
  expect(logged).toHaveBeenCalledWith('Plugin "bad" slot "badges" failed:', new Error("no"));
  logged.mockRestore();
});

test("a badge without a space is no wider than its post", async () => {
  const plugin = addPlugin("p");
  const slot = addSlot();
  place.className = "author-badges";
  place.style.width = "200px";
  // A hundred underscores offer no place to break a line, so without a rule for long words they
  // would push scrollWidth beyond 200.
  plugin.answer(0, badge("_".repeat(100)));
  await expectText(slot, "_".repeat(100));
  expect(place.scrollWidth).toBe(200);
  // The place is shared by all tests here, so its styling must not stay behind.
  place.removeAttribute("class");
  place.removeAttribute("style");
});
