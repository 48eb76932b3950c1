import { Toast } from "@base-ui/react/toast";

type Manager<Data extends object> = ReturnType<typeof Toast.createToastManager<Data>>;
type AddOptions<Data extends object> = Parameters<Manager<Data>["add"]>[0];

/** An added record replaces the one shown under its id whole: what it leaves out must not linger from before. */
const BLANK = {
  type: undefined,
  title: undefined,
  description: undefined,
  timeout: undefined,
  priority: undefined,
  actionProps: undefined,
  positionerProps: undefined,
  data: undefined,
  onClose: undefined,
  onRemove: undefined,
};

/** A manager that also keeps what is added before the page shows toasts, such as a failure during its start. */
export function createToastManager<Data extends object>(): Manager<Data> {
  const manager = Toast.createToastManager<Data>();
  const waiting = new Map<string, AddOptions<Data>>();
  let listeners = 0;
  let made = 0;
  return {
    ...manager,
    " subscribe": (listener) => {
      const stop = manager[" subscribe"](listener);
      listeners += 1;
      for (const options of waiting.values()) manager.add(options);
      waiting.clear();
      return () => {
        listeners -= 1;
        stop();
      };
    },
    add: (options) => {
      const record = { ...BLANK, ...options };
      if (listeners > 0) return manager.add(record);
      const id = options.id ?? `early-${(made += 1)}`;
      waiting.set(id, { ...record, id });
      return id;
    },
    close: (id) => {
      if (id === undefined) waiting.clear();
      else waiting.delete(id);
      manager.close(id);
    },
  };
}
