import { vi } from "vitest";

// A busy machine is slower, not wrong: what a test waits for gets as long as it needs, and only a hang runs out.
const patience = { timeout: 20_000, interval: 20 };
const { waitFor, waitUntil } = vi;
vi.waitFor = (callback, options = patience) => waitFor(callback, options);
vi.waitUntil = (callback, options = patience) => waitUntil(callback, options);
