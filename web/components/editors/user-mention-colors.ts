import type { AppColor } from "@velto/utils/app-color";

/**
 * Background, text and hover colours of a mention, for its badge and for the letters typed after the trigger character.
 */
export const userMentionColorVariants: Readonly<Record<AppColor, string>> = {
  gray: "[--mention-bg:--alpha(var(--color-zinc-600)/10%)] [--mention-hover:--alpha(var(--color-zinc-600)/20%)] [--mention-text:var(--color-zinc-700)] dark:[--mention-bg:--alpha(var(--color-white)/5%)] dark:[--mention-hover:--alpha(var(--color-white)/10%)] dark:[--mention-text:var(--color-zinc-400)]",
  green:
    "[--mention-bg:--alpha(var(--color-green-500)/15%)] [--mention-hover:--alpha(var(--color-green-500)/25%)] [--mention-text:var(--color-green-700)] dark:[--mention-bg:--alpha(var(--color-green-500)/10%)] dark:[--mention-hover:--alpha(var(--color-green-500)/20%)] dark:[--mention-text:var(--color-green-400)]",
  blue: "[--mention-bg:--alpha(var(--color-blue-500)/15%)] [--mention-hover:--alpha(var(--color-blue-500)/25%)] [--mention-text:var(--color-blue-700)] dark:[--mention-text:var(--color-blue-400)]",
  "light blue":
    "[--mention-bg:--alpha(var(--color-sky-500)/15%)] [--mention-hover:--alpha(var(--color-sky-500)/25%)] [--mention-text:var(--color-sky-700)] dark:[--mention-bg:--alpha(var(--color-sky-500)/10%)] dark:[--mention-hover:--alpha(var(--color-sky-500)/20%)] dark:[--mention-text:var(--color-sky-300)]",
  pink: "[--mention-bg:--alpha(var(--color-pink-400)/15%)] [--mention-hover:--alpha(var(--color-pink-400)/25%)] [--mention-text:var(--color-pink-700)] dark:[--mention-bg:--alpha(var(--color-pink-400)/10%)] dark:[--mention-hover:--alpha(var(--color-pink-400)/20%)] dark:[--mention-text:var(--color-pink-400)]",
  red: "[--mention-bg:--alpha(var(--color-red-500)/15%)] [--mention-hover:--alpha(var(--color-red-500)/25%)] [--mention-text:var(--color-red-700)] dark:[--mention-bg:--alpha(var(--color-red-500)/10%)] dark:[--mention-hover:--alpha(var(--color-red-500)/20%)] dark:[--mention-text:var(--color-red-400)]",
  gold: "[--mention-bg:--alpha(var(--color-amber-400)/20%)] [--mention-hover:--alpha(var(--color-amber-400)/30%)] [--mention-text:var(--color-amber-700)] dark:[--mention-bg:--alpha(var(--color-amber-400)/10%)] dark:[--mention-hover:--alpha(var(--color-amber-400)/15%)] dark:[--mention-text:var(--color-amber-400)]",
  orange:
    "[--mention-bg:--alpha(var(--color-orange-500)/12%)] [--mention-hover:--alpha(var(--color-orange-500)/25%)] [--mention-text:var(--color-orange-700)] dark:[--mention-bg:--alpha(var(--color-orange-500)/10%)] dark:[--mention-hover:--alpha(var(--color-orange-500)/20%)] dark:[--mention-text:var(--color-orange-400)]",
  yellow:
    "[--mention-bg:--alpha(var(--color-yellow-400)/20%)] [--mention-hover:--alpha(var(--color-yellow-400)/30%)] [--mention-text:var(--color-yellow-700)] dark:[--mention-bg:--alpha(var(--color-yellow-400)/10%)] dark:[--mention-hover:--alpha(var(--color-yellow-400)/15%)] dark:[--mention-text:var(--color-yellow-300)]",
  purple:
    "[--mention-bg:--alpha(var(--color-purple-500)/15%)] [--mention-hover:--alpha(var(--color-purple-500)/25%)] [--mention-text:var(--color-purple-700)] dark:[--mention-hover:--alpha(var(--color-purple-500)/20%)] dark:[--mention-text:var(--color-purple-400)]",
};

export const userMentionBadgeClassName =
  "rounded-md bg-(--mention-bg) px-1 py-px text-xs font-medium text-(--mention-text)";

/** The chip in a member's colour. */
export const userMentionBadgeVariants = (color: AppColor = "gray"): string =>
  `${userMentionBadgeClassName} ${userMentionColorVariants[color]}`;
