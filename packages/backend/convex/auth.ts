import { memberQuery } from "./lib/functions";

export const getCurrentUser = memberQuery({
  anyRole: true,
  args: {},
  handler: async ({ caller: { user } }) => ({
    _id: user._id,
    name: user.fullName,
    email: user.email,
    image: user.image,
  }),
});
