import type { ValidatorJSON } from "convex/values";
import { compileValidator, type Check } from "./validate";

export type FunctionKind = "query" | "mutation" | "action";

/** What the builders of the `convex` package make of a function. */
interface RegisteredFunction {
  isQuery?: true;
  isMutation?: true;
  isAction?: true;
  isPublic?: true;
  isInternal?: true;
  invokeQuery?(args: string): Promise<string>;
  invokeMutation?(args: string): Promise<string>;
  invokeAction?(requestId: string, args: string): Promise<string>;
  exportArgs(): string;
  exportReturns(): string;
}

type Module = Record<string, unknown>;

/** Modules by path, as objects or as the loaders of `import.meta.glob`. */
export type Modules = Record<string, Module | (() => Promise<unknown>)>;

export interface FoundFunction {
  path: string;
  kind: FunctionKind;
  isPublic: boolean;
  call: RegisteredFunction;
  checkArgs: Check;
  checkReturns: Check | null;
}

/** The functions by their names on the wire: `loans:get` is `get` of the module `loans`. */
export class Functions {
  private readonly modules = new Map<string, Modules[string]>();
  private readonly found = new Map<string, FoundFunction>();
  private readonly isIdOf: (id: string, table: string) => boolean;
  private readonly loading = new Set<Promise<unknown>>();
  private isClosed = false;

  constructor(modules: Modules, isIdOf: (id: string, table: string) => boolean) {
    this.isIdOf = isIdOf;
    for (const [path, module] of Object.entries(modules)) this.modules.set(moduleName(path), module);
  }

  async module(name: string): Promise<Module | undefined> {
    const module = this.modules.get(name);
    if (typeof module !== "function") return module;
    if (this.isClosed) throw new Error("The deployment is closed.");
    const loading = module() as Promise<Module>;
    this.loading.add(loading);
    try {
      const loaded = await loading;
      this.modules.set(name, loaded);
      return loaded;
    } finally {
      this.loading.delete(loading);
    }
  }

  /** A module that is left half loaded breaks for all other code in this process: waits for it, and begins no other. */
  async close(): Promise<void> {
    this.isClosed = true;
    await Promise.allSettled(this.loading);
  }

  /** Already looked-up functions are found without waiting, which keeps a transaction in one piece of work. */
  find(path: string): FoundFunction | Promise<FoundFunction> {
    return this.found.get(path) ?? this.load(path);
  }

  private async load(path: string): Promise<FoundFunction> {
    const [given = "", exported = "default"] = path.split(":");
    const name = moduleName(given);
    // Callers may write a name in any number of ways; only one of them is remembered.
    const usual = `${name}:${exported}`;
    if (path !== usual) return this.find(usual);
    const module = await this.module(name);
    const call = module && Object.hasOwn(module, exported) ? (module[exported] as RegisteredFunction) : undefined;
    const kind = call?.isQuery ? "query" : call?.isMutation ? "mutation" : call?.isAction ? "action" : undefined;
    if (!call || !kind) throw new Error(`Could not find public function for '${path}'.`);
    const returns = JSON.parse(call.exportReturns()) as ValidatorJSON | null;
    const found: FoundFunction = {
      path,
      kind,
      isPublic: call.isPublic === true,
      call,
      checkArgs: compileValidator(JSON.parse(call.exportArgs()) as ValidatorJSON, this.isIdOf),
      checkReturns: returns && compileValidator(returns, this.isIdOf),
    };
    this.found.set(path, found);
    return found;
  }
}

function moduleName(path: string): string {
  return path
    .replace(/^.*\/convex\//, "")
    .replace(/^\.?\//, "")
    .replace(/\.[jt]s$/, "");
}
