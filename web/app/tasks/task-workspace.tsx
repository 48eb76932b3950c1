import { AppScrollable } from "@velto/ui/components/app-scrollable";
import { Empty, EmptyHeader, EmptyMedia, EmptyTitle } from "@velto/ui/components/empty";
import { SquareChecklist16 } from "@velto/ui/components/icons/16px/square-checklist";
import { Tabs, TabsList, TabsTab } from "@velto/ui/components/tabs";
import { cn } from "@velto/ui/lib/parts/cn";
import { Suspense } from "react";
import { TopBar } from "@/app/frame/top-bar/top-bar";
import { ListBoundary } from "@/components/list/list-boundary";
import { TaskDetailSkeleton } from "./detail/task-detail-skeleton";
import { TaskSelection } from "./detail/task-selection";
import { TaskList } from "./list/task-list";
import { useTaskAddress } from "./task-params";
import { TaskListSkeleton } from "./tasks-skeleton";

/** The list and the chosen task: side by side, or one at a time in a narrow window. */
export function TaskWorkspace() {
  const [{ status, taskId }, setAddress] = useTaskAddress();
  return (
    <div className="flex min-h-0 flex-1">
      <section
        aria-label="Tasks"
        className={cn(
          "flex min-h-0 w-full flex-col md:w-80 md:shrink-0 md:border-r lg:w-96",
          taskId && "max-md:hidden",
        )}
      >
        <TopBar className="px-3">
          <Tabs value={status} onValueChange={(next: typeof status) => void setAddress({ status: next })}>
            <TabsList aria-label="Task Status">
              <TabsTab value="open">Open</TabsTab>
              <TabsTab value="completed">Completed</TabsTab>
            </TabsList>
          </Tabs>
        </TopBar>
        <AppScrollable className="px-2 py-3">
          <ListBoundary title="Couldn't Show Tasks">
            <Suspense fallback={<TaskListSkeleton />}>
              <TaskList status={status} selectedId={taskId} onSelect={(id) => void setAddress({ taskId: id })} />
            </Suspense>
          </ListBoundary>
        </AppScrollable>
      </section>
      <section
        aria-label="Task Details"
        className={cn("flex min-h-0 min-w-0 flex-1 flex-col", !taskId && "max-md:hidden")}
      >
        {taskId ? (
          <ListBoundary key={taskId} title="Couldn't Show Task">
            <Suspense fallback={<TaskDetailSkeleton />}>
              <TaskSelection taskId={taskId} onBack={() => void setAddress({ taskId: "" })} />
            </Suspense>
          </ListBoundary>
        ) : (
          <NoTaskSelected />
        )}
      </section>
    </div>
  );
}

const NoTaskSelected = () => (
  <Empty>
    <EmptyHeader>
      <EmptyMedia variant="icon">
        <SquareChecklist16 />
      </EmptyMedia>
      <EmptyTitle>Select a Task</EmptyTitle>
    </EmptyHeader>
  </Empty>
);
