import type { OptimisticLocalStore } from "convex/browser";
import { type FunctionArgs, type FunctionReturnType, getFunctionName, type OptionalRestArgs } from "convex/server";

type Query = Parameters<OptimisticLocalStore["getAllQueries"]>[0];

/** Query results as optimistic updates find them. */
export class QueryStore implements OptimisticLocalStore {
  readonly #results = new Map<string, { name: string; args: unknown; value: unknown }>();

  /** A result of which only what the test is about is given. */
  add<Read extends Query>(query: Read, args: FunctionArgs<Read>, value: unknown): this {
    this.setQuery(query, args, value as FunctionReturnType<Read>);
    return this;
  }

  getQuery<Read extends Query>(query: Read, ...[args = {}]: OptionalRestArgs<Read>) {
    return this.#results.get(keyOf(query, args))?.value as FunctionReturnType<Read> | undefined;
  }

  getAllQueries<Read extends Query>(query: Read) {
    return [...this.#results.values()].filter(({ name }) => name === getFunctionName(query)) as {
      args: FunctionArgs<Read>;
      value: FunctionReturnType<Read> | undefined;
    }[];
  }

  setQuery<Read extends Query>(query: Read, args: FunctionArgs<Read>, value: FunctionReturnType<Read> | undefined) {
    this.#results.set(keyOf(query, args), { name: getFunctionName(query), args, value });
  }
}

const keyOf = (query: Query, args: unknown) => JSON.stringify([getFunctionName(query), args]);
