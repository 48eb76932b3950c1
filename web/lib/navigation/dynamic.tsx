import { type ComponentType, lazy, Suspense } from "react";

/** A component whose code is loaded when it is drawn first. */
export function dynamic<Props extends object>(
  load: () => Promise<ComponentType<Props> | { default: ComponentType<Props> }>,
  {
    loading: Loading,
    isSoon = false,
  }: {
    loading?: ComponentType;
    /**
     * Loads the code in a quiet moment before it is needed, for components whose fields must be there when the member
     * types at once.
     */
    isSoon?: boolean;
  } = {},
): ComponentType<Props> {
  const create = () =>
    lazy(async () => {
      try {
        const module = await load();
        return "default" in module ? module : { default: module };
      } catch (error) {
        // The next time that it is opened, it loads again.
        Loaded = create();
        throw error;
      }
    }) as unknown as ComponentType<Props>;
  let Loaded: ComponentType<Props> = create();
  let isDrawn = false;
  if (isSoon)
    requestIdleCallback(() => {
      load().then(
        (module) => {
          // Replacing the component while it is open would lose what was typed.
          if (!isDrawn) Loaded = "default" in module ? module.default : module;
        },
        () => {},
      );
    });
  return function Dynamic(props: Props) {
    "use no memo";
    isDrawn = true;
    return (
      <Suspense fallback={Loading && <Loading />}>
        <Loaded {...props} />
      </Suspense>
    );
  };
}
