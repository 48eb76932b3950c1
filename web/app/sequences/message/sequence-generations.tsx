import { QueryClient, queryOptions, useQueries } from "@tanstack/react-query";
import { useDebouncedValue } from "@tanstack/react-pacer";
import { API_GENERATE_SEQUENCE_TEXT } from "@velto/definitions/web-endpoints";
import type { Generation } from "@velto/sequences/message";
import {
  normalizeSequenceTextInput,
  type SequenceTextInput,
  sequenceTextResultSchema,
} from "@velto/sequences/sequence-text";
import { createContext, type ReactNode, use, useState } from "react";
import { desktopFetch } from "@/lib/desktop-fetch";

const KEPT = 1_800_000;

/** Generated texts cost time and money: they have a cache of their own and are never fetched again by themselves. */
const createTextCache = () =>
  new QueryClient({
    defaultOptions: {
      queries: {
        staleTime: Infinity,
        gcTime: KEPT,
        retry: false,
        retryOnMount: false,
        refetchOnReconnect: false,
        refetchOnWindowFocus: false,
      },
    },
  });

const TextCache = createContext<QueryClient | null>(null);

/** One cache of generated texts for all sequences that are opened one after the other. */
export function SequenceGenerationProvider({ children }: { children?: ReactNode }) {
  const [cache] = useState(createTextCache);
  return <TextCache value={cache}>{children}</TextCache>;
}

export function sequenceGenerationQuery(orgId: string, given: SequenceTextInput) {
  const input = normalizeSequenceTextInput(given);
  return queryOptions({
    queryKey: ["sequence-text", 2, { orgId, ...input }],
    queryFn: async () => {
      const response = await desktopFetch(API_GENERATE_SEQUENCE_TEXT, {
        method: "POST",
        headers: { "content-type": "application/json" },
        body: JSON.stringify({ orgId, ...input }),
      });
      if (!response.ok) throw new Error("Couldn't generate text");
      return sequenceTextResultSchema.parse(await response.json());
    },
  });
}

export interface GenerationState {
  text?: string | undefined;
  /** Only the officer may send this text. */
  isHeld?: boolean | undefined;
  hasFailed: boolean;
  isWriting: boolean;
  retry: () => void;
}

const SETTLED = 800;

const wishOf = ({ id, input: { channel, prompt } }: Generation) => JSON.stringify([id, channel, prompt]);

/**
 * The texts of a preview's generated passages. A passage is written again some time after its instructions have
 * changed; when only the words around it change, not until the member asks.
 */
export function useSequenceGenerations(orgId: string, generations: Generation[]) {
  const cache = use(TextCache);
  if (!cache) throw new Error("There is no SequenceGenerationProvider.");
  const trigger = JSON.stringify([orgId, generations.map(wishOf)]);
  const [settled] = useDebouncedValue(trigger, { wait: SETTLED });
  const [accepted, setAccepted] = useState({ orgId, trigger, generations });
  const acceptedOf = (generation: Generation) =>
    accepted.orgId === orgId ? accepted.generations.find((one) => wishOf(one) === wishOf(generation)) : undefined;
  if (settled === trigger && accepted.trigger !== trigger)
    setAccepted({ orgId, trigger, generations: generations.map((one) => acceptedOf(one) ?? one) });

  const requests = generations.map((generation) => {
    const known = acceptedOf(generation);
    const { input } = known ?? generation;
    return { id: generation.id, input, key: JSON.stringify(input), isReady: known !== undefined };
  });
  const inputs = [...new Map(requests.map(({ key, input }) => [key, input]))].toSorted(([a], [b]) => (a < b ? -1 : 1));
  const results = useQueries(
    {
      queries: inputs.map(([key, input]) => ({
        ...sequenceGenerationQuery(orgId, input),
        enabled: requests.some((request) => request.key === key && request.isReady),
      })),
    },
    cache,
  );
  const states = new Map(
    requests.map(({ id, key }): [string, GenerationState] => {
      const { data, error, isFetching, refetch } = results[inputs.findIndex(([each]) => each === key)]!;
      const hasFailed = error !== null && !isFetching;
      const isWriting = isFetching || (data === undefined && !hasFailed);
      return [id, { ...data, hasFailed, isWriting, retry: () => void refetch() }];
    }),
  );
  const refresh = async () => {
    setAccepted({ orgId, trigger, generations });
    const current = new Map(generations.map(({ input }) => [JSON.stringify(input), input]));
    await Promise.allSettled(
      [...current.values()].map((input) =>
        cache.fetchQuery({ ...sequenceGenerationQuery(orgId, input), staleTime: 0 }),
      ),
    );
  };
  return { generations: states, isFetching: results.some((result) => result.isFetching), refresh };
}
