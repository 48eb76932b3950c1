import { expect, test } from "vitest";
import { api } from "./_generated/api";
import { addOrganization, startBackend } from "./lib/fixture.support";

const PNG = new Uint8Array([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a, 0, 0, 0, 13]);
const SVG = new TextEncoder().encode(`<!-- Drawn at home --><svg viewBox="0 0 1 1"/>`);
const GIF = new TextEncoder().encode("GIF89a");

async function setUp() {
  const backend = startBackend();
  const company = await addOrganization(backend, "coo", { Nora: "admin", Caleb: "loan_officer" });
  const rival = await addOrganization(backend, "rival", { Rita: "admin" });
  const upload = async (name: "uploadSquareLogo" | "uploadTextLogo", body: Uint8Array<ArrayBuffer>, type: string) => {
    const { key, url } = await company.as("Nora").mutation(api[name].generateUploadUrl, {});
    const path = url.replace(process.env.CONVEX_SITE_URL!, "");
    const { status } = await backend.fetch(path, { method: "PUT", headers: { "content-type": type }, body });
    return { key, status };
  };
  return { company, rival, upload, nora: company.as("Nora") };
}

test("a logo shows once it has arrived whole, and only in its own company and place", async () => {
  const { company, rival, upload, nora } = await setUp();
  const { slug } = await nora.query(api.organizations.getMine, {});
  const id = (await nora.mutation(api.marketingSettings.create, { subdomain: slug })) as string;
  expect(await nora.mutation(api.marketingSettings.create, { subdomain: slug })).toBe(id);
  expect(await rival.as("Rita").mutation(api.marketingSettings.create, { subdomain: slug })).toHaveProperty("error");

  const { key } = await upload("uploadSquareLogo", PNG, "image/png");
  const show = (update: object) => nora.mutation(api.marketingSettings.update, { id, update });
  await expect(show({ squareLogoStorageKey: key })).rejects.toThrow("Upload the file again.");
  await nora.mutation(api.uploadSquareLogo.syncMetadata, { key });
  await expect(show({ textLogoStorageKey: key })).rejects.toThrow("Upload the file again.");
  await show({ squareLogoStorageKey: key, squareLogoWidth: 8, squareLogoHeight: 8 });
  expect(await company.as("Caleb").query(api.marketingSettings.getSquareLogoUrl, {})).toContain(key);
  expect(await nora.query(api.marketingSettings.getTextLogoUrl, {})).toBeNull();

  const ritas = (await rival.as("Rita").query(api.organizations.getMine, {})).slug;
  const ritasId = (await rival.as("Rita").mutation(api.marketingSettings.create, { subdomain: ritas })) as string;
  const steal = { id: ritasId, update: { squareLogoStorageKey: key } };
  await expect(rival.as("Rita").mutation(api.marketingSettings.update, steal)).rejects.toThrow(
    "Upload the file again.",
  );
});

test.each([
  ["a drawing", SVG, "image/svg+xml", 200],
  ["an animation named .png", GIF, "image/png", 415],
  ["a photo named .svg", PNG, "image/svg+xml", 415],
  ["an animation", GIF, "image/gif", 415],
  ["20 MB and more", new Uint8Array(20_000_001), "image/png", 413],
])("%s is answered as it deserves", async (_, body, type, status) => {
  const { upload } = await setUp();
  expect((await upload("uploadTextLogo", body, type)).status).toBe(status);
});
