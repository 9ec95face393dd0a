import type { Page } from "playwright-core";
import { beforeEach, expect, test } from "vitest";
import type {} from "./fixtures/page-stores.tsx";
import { pagesOf } from "./pages.ts";

// A page's small stores where they live: with a real database, real pictures and a real pointer.
const pages = pagesOf("page-stores.tsx");
let page: Page;

beforeEach(async () => {
  page = await pages.renew();
  await open();
});

async function open(): Promise<void> {
  await page.goto(pages.address());
  await page.waitForFunction(() => "stores" in window);
}

const shown = (id: string) => expect.poll(() => page.locator(`#${id}`).textContent());

test("screens with one key share its data, its loads and its changes", async () => {
  await page.evaluate(() => stores.show("k"));
  await shown("one").toBe("一 好");
  await shown("two").toBe("一 好");
  expect(await page.evaluate(() => stores.loads)).toEqual({ k: 1 });

  await page.evaluate(() => stores.remotes.one?.update((data) => `${data}二`));
  await shown("two").toBe("一二 好");

  await page.evaluate(() => {
    stores.setAnswer(() => Promise.reject(new Error()));
    return stores.remotes.two?.reload();
  });
  await shown("two").toBe("一二 没读到");
  await shown("one").toBe("一二 好");

  await page.evaluate(() => {
    stores.setAnswer(() => new Promise(() => {}));
    stores.show("other");
  });
  await shown("one").toBe("- 在读");
  await shown("two").toBe("一二 在读");
  await page.evaluate(() => {
    stores.setAnswer(async () => null);
    stores.show("nothing there");
  });
  await shown("two").toBe("- 好");
  await page.evaluate(() => stores.show());
  await shown("two").toBe("- 好");

  await open();
  await page.evaluate(() => {
    stores.setAnswer(() => new Promise(() => {}));
    stores.show("k");
  });
  await shown("one").toBe("一二 在读");
});

test("a picture is made smaller, kept with its message, and shown blurred after a restart", async () => {
  const sent = await page.evaluate(async () => {
    const file = await stores.prepare(await stores.picture(4000, 1600), "paste");
    await stores.remember("1", { bot: "a", text: "看看", at: Date.now() }, [file]);
    const address = `data:image/jpeg;base64,${file.content}`;
    stores.keepThumb("p1", await stores.loaded(address));
    stores.keepThumb("p2", new Image());
    return { name: file.name, mimeType: file.mimeType, ...(await stores.colors(address)) };
  });
  expect(sent).toMatchObject({
    name: "a.jpg",
    mimeType: "image/jpeg",
    size: [2560, 1024],
    right: [255, 255, 255],
  });
  expect(sent.left[0]).toBeGreaterThan(240);
  // Only a Mac reads it.
  const photos = await page.evaluate(async () => {
    const photo = new File(["x"], "b.heic", { type: "image/heic" });
    const { content } = await stores.prepare(await stores.picture(40, 10), "paste");
    const hosts = [{ kind: "none" }, { kind: "picture", base64: content }] as const;
    return Promise.all(
      hosts.map((answer) =>
        stores.prepare(photo, "file", stores.jpegWith({ convert: async () => answer })).then(
          ({ name, mimeType }) => `${name} ${mimeType}`,
          (error) => error.message,
        ),
      ),
    );
  });
  expect(photos).toEqual(["「b.heic」在这里读不出来，转成 JPG 再发", "b.jpg image/jpeg"]);
  await page.waitForFunction(() => localStorage.getItem("halvex.thumbs"));

  await open();
  await page.evaluate(() => stores.show());
  await shown("sent").toBe("有图");
  const thumbs = await page.evaluate(async () => [
    (await stores.colors(stores.thumbOf("p1")!)).size,
    stores.thumbOf("p2"),
  ]);
  expect(thumbs).toEqual([[16, 6], undefined]);
});

test("windows hear of a change once they can read it, however long the disk takes", async () => {
  const heard = await page.evaluate(async () => {
    const [one, other] = [stores.browserTable("kept"), stores.browserTable("kept")];
    await one.read(["a"]);
    const heard: string[] = [];
    const both = new Promise<void>((done) => {
      other.onChange((keys) => heard.push(...keys) === 2 && done());
    });
    IDBTransaction.prototype.commit = function () {
      if (heard.length === 0) this.objectStore("kept").get("a").onsuccess = () => this.commit();
    };
    one.write(new Map([["a", "1"]]));
    setTimeout(() => new BroadcastChannel("halvex.kept").postMessage(["said after it"]));
    await both;
    return heard;
  });
  expect(heard).toEqual(["said after it", "a"]);
});

test("a cue plays for its chat and its time", async () => {
  await page.evaluate(() => stores.show());
  await shown("cue").toBe("-");
  const played = await page.evaluateHandle(() => {
    const played: (string | null)[] = [];
    const place = document.querySelector("#cue")!;
    new MutationObserver(() => played.push(place.textContent)).observe(place, {
      characterData: true,
      childList: true,
      subtree: true,
    });
    return played;
  });
  await page.evaluate(() => {
    stores.cue("b", "cheer");
    stores.cue("a", "cheer");
    stores.cue("a", "oops");
  });
  await expect.poll(() => played.jsonValue()).toEqual(["oops", "-"]);
  await page.evaluate(() => {
    stores.cue("a", "cheer");
    stores.show(undefined, "b");
  });
  await shown("cue").toBe("-");
});

test("one figure at a time follows the pointer", async () => {
  await page.evaluate(() => {
    stores.installFollow();
    const figure = (id: string, mark = "") =>
      `<div class="bot-row" style="height:40px"><span class="avatar" id="${id}" ${mark} style="display:block;width:24px;height:24px"></span></div>`;
    document.body.style.margin = "0";
    document.body.innerHTML = figure("a") + figure("b", 'data-shape="halvex"') + figure("c", "data-busy");
  });
  const following = () =>
    page.evaluate(() =>
      Array.from(document.querySelectorAll("[data-follow]"), ({ id, attributes }) => [
        id,
        attributes.getNamedItem("style")?.value.replace(/^.*?(?=--)/, ""),
      ]),
    );
  await page.mouse.move(52, 12);
  await expect.poll(following).toEqual([["a", "--look-x: 1px; --look-y: 0px; --tilt: 2.9deg;"]]);
  await page.mouse.move(12, 78);
  await expect.poll(following).toEqual([["b", "--look-x: 0px; --look-y: 0px; --tilt: 0.0deg;"]]);
  await page.mouse.move(12, 90);
  await expect.poll(following).toEqual([]);
  await page.mouse.move(12, 12);
  await expect.poll(following).toHaveLength(1);
  await page.evaluate(() => dispatchEvent(new Event("blur")));
  expect(await following()).toEqual([]);

  await open();
  await page.emulateMedia({ reducedMotion: "reduce" });
  await page.evaluate(() => {
    stores.installFollow();
    document.body.innerHTML = '<div class="bot-row"><span class="avatar">·</span></div>';
  });
  await page.mouse.move(12, 12);
  await page.waitForTimeout(100);
  expect(await following()).toEqual([]);
});
