import { api } from "@velto/backend/convex/_generated/api";
import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { desktop } from "@/lib/desktop";
import { answer } from "@/testing/answer";
import { SignedIn } from "@/testing/signed-in";
import { ProfilePicture } from "./profile-picture";

const picture = (color: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><rect width="9" height="9" fill="${color}"/></svg>`)}`;

test("a new picture stays while the session still has the one of before", async () => {
  answer(api.organizationMemberships.getSelf, {}, { _id: "nora" });
  vi.spyOn(desktop, "authRequest").mockResolvedValue({ status: 200, body: "{}" });
  const withImage = (image: string) => (
    <SignedIn>
      <ProfilePicture image={image} fullName="Nora" />
    </SignedIn>
  );
  const { rerender } = await render(withImage(picture("red")));
  const button = page.getByRole("button", { name: "Edit Profile Picture" });
  const shown = () => button.element().querySelector("img")?.src;
  await expect.poll(shown).toBe(picture("red"));

  const file = await (await fetch(picture("blue"))).blob();
  await userEvent.upload(page.getByLabelText("Profile Picture", { exact: true }), new File([file], "blue.svg", file));
  await expect.poll(shown).toMatch(/^data:image\/webp/);
  await expect.element(button).toHaveAttribute("aria-busy", "false");
  expect(shown()).toMatch(/^data:image\/webp/);
  // Another computer may have restored the first picture meanwhile.
  await rerender(withImage(picture("green")));
  await expect.poll(shown).toBe(picture("green"));
  await rerender(withImage(picture("red")));
  await expect.poll(shown).toBe(picture("red"));
  vi.restoreAllMocks();
});
