import { type VLiteral, type VUnion, v } from "convex/values";
import { literals } from "convex-helpers/validators";

type Enumeration<Member extends string> = VUnion<Member, VLiteral<Member>[]>;

/**
 * One value in place of a coded field and the separate field that describes its "Other": either a known member alone,
 * or "Other" with an optional description.
 */
export function enumChoice<Member extends string>(enumeration: Enumeration<Member>) {
  const members = enumeration.members.map((member) => member.value);
  const known = members.filter((member): member is Exclude<Member, "Other"> => member !== "Other");
  if (known.length === members.length) throw new Error("enumChoice requires an enumeration containing Other");
  return v.union(
    v.object({ value: literals(...known) }),
    v.object({ value: v.literal("Other"), description: v.optional(v.string()) }),
  );
}
