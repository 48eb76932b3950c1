import * as z from "zod/mini";

/** The six reactions that every phone knows, with the sign that stands for each. */
export const classicReactions = {
  dislike: "👎",
  emphasize: "!!",
  laugh: "Ha Ha",
  like: "👍",
  love: "❤️",
  question: "?",
} as const;

/** A family or a flag is several characters and still one emoji, which only this property knows. */
const ONE_EMOJI = new RegExp("^\\p{RGI_Emoji}$", "v");

export const isReactionValue = (text: string): boolean => Object.hasOwn(classicReactions, text) || ONE_EMOJI.test(text);

/** A command may begin with "-", which takes the reaction back. */
export const readReactionCommand = (command: string) => {
  const isRemoval = command.startsWith("-");
  return { isRemoval, value: isRemoval ? command.slice(1) : command };
};

export const ReactionValue = z
  .string()
  .check(z.refine(isReactionValue, "Use a classic tapback name or exactly one emoji."));

export const ReactionCommand = z
  .string()
  .check(
    z.refine(
      (text) => isReactionValue(readReactionCommand(text).value),
      "Use a reaction, optionally prefixed with - to remove it.",
    ),
  );

/** Which part of a message is meant: its text or one of its files. */
export const ReactionPartIndex = z.number().check(z.int(), z.nonnegative());
