import { z } from "zod";

// Texts aren't trimmed: a secret may begin or end with spaces.

export const step1Schema = z.object({
  clientId: z.string().min(1, "Enter your client ID."),
  clientSecret: z.string().min(1, "Enter your client secret."),
  instanceId: z.string().min(1, "Enter your instance ID."),
});

export const step2Schema = z.object({
  expires: z.enum(["no_expiration", "1_hour", "12_hours", "1_day", "7_days", "30_days", "90_days"]),
  password: z.string().min(1, "Enter your password."),
  username: z.string().min(1, "Enter your username."),
});

export interface EncompassValues {
  step1: z.input<typeof step1Schema>;
  step2: z.input<typeof step2Schema>;
}

export const encompassDefaults: EncompassValues = {
  step1: { clientId: "", clientSecret: "", instanceId: "" },
  step2: { expires: "no_expiration", password: "", username: "" },
};
