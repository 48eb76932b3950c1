import { api } from "@velto/backend/convex/_generated/api";
import { Avatar, AvatarFallback } from "@velto/ui/components/avatar";
import { DialogBody } from "@velto/ui/components/dialog";
import { Skeleton } from "@velto/ui/components/block-skeleton";
import { cn } from "@velto/ui/lib/cn";
import { type CSSProperties, Suspense } from "react";
import { useFastQuery } from "@/lib/data/queries";
import { showFailure } from "@/lib/data/show-failure";
import { getInitials } from "@/lib/names/initials";
import { loanRoute } from "@/lib/names/loan-route";
import { colorOf } from "@/lib/names/member-color";
import { useUpdateBorrower } from "../people/use-update-borrower";
import { AnswerControl } from "./answer-control";
import { type Answers, type Borrower, type Question, questionGroups } from "./questions";

interface DecQuestionsModalProps {
  loanKey: string;
  /** A buyer is asked about the seller too. */
  isPurchase: boolean;
}

/** The declarations of all borrowers side by side. Each answer is stored as it is given. */
export function DecQuestionsModal(props: DecQuestionsModalProps) {
  return (
    <DialogBody>
      <Suspense fallback={<Skeleton className="h-96 w-full" />}>
        <Questions {...props} />
      </Suspense>
    </DialogBody>
  );
}

const borrowerName = ({ fullName }: Borrower) => fullName || "Borrower";

function Questions({ loanKey, isPurchase }: DecQuestionsModalProps) {
  const people = useFastQuery(api.loanPeople.listForLoan, loanRoute(loanKey));
  const { updateBorrower } = useUpdateBorrower();
  const borrowers = people.filter(({ borrower }) => borrower);
  if (borrowers.length === 0) return <p>Add a borrower to answer the declarations.</p>;
  const answer = (personId: Borrower["_id"], declarations: Answers) => {
    const failure = { title: "Unable to Save Answer", advice: "Select your answer again to retry." };
    updateBorrower({ personId, update: {}, declarations }).catch((error: unknown) => showFailure(failure, error));
  };
  return (
    <div
      className="flex flex-col gap-6"
      style={{ "--answers": `minmax(14rem, 1fr) repeat(${borrowers.length}, 10rem)` } as CSSProperties}
    >
      {questionGroups(isPurchase).map(({ title, questions }) => (
        <section key={title} aria-label={title} className="overflow-x-auto rounded-2xl border">
          <div className="min-w-fit px-4">
            <BorrowerHeader title={title} borrowers={borrowers} />
            {questions.map((question) => (
              <QuestionRow key={question.field} question={question} borrowers={borrowers} onAnswer={answer} />
            ))}
          </div>
        </section>
      ))}
    </div>
  );
}

const ROW = "grid grid-cols-(--answers) items-center gap-4";

function BorrowerHeader({ title, borrowers }: { title: string; borrowers: readonly Borrower[] }) {
  return (
    <div className={cn(ROW, "py-3")}>
      <h3 className="font-semibold">{title}</h3>
      {borrowers.map((borrower) => (
        <div key={borrower._id} className="flex min-w-0 items-center gap-2">
          <Avatar aria-hidden="true" color={colorOf(borrower.email ?? "")} className="size-5">
            <AvatarFallback>{getInitials(borrowerName(borrower))}</AvatarFallback>
          </Avatar>
          <span className="truncate text-xs font-medium">{borrowerName(borrower)}</span>
        </div>
      ))}
    </div>
  );
}

interface QuestionRowProps {
  question: Question;
  borrowers: readonly Borrower[];
  onAnswer: (personId: Borrower["_id"], answer: Answers) => void;
}

/** Shown as soon as one borrower has to answer it. */
function QuestionRow({ question, borrowers, onAnswer }: QuestionRowProps) {
  const { label, level = 0, appliesTo = () => true } = question;
  if (!borrowers.some(({ declarations }) => appliesTo(declarations ?? {}))) return null;
  return (
    <div
      className={cn(
        ROW,
        "py-2.5 transition-opacity duration-200 ease-kit starting:opacity-0",
        // A follow-up stays joined to its question.
        level === 0 && "border-t",
      )}
      style={{ transitionDelay: `${level * 60}ms` }}
    >
      <p className="text-pretty" style={{ paddingInlineStart: `${level * 1.25}rem` }}>
        {label}
      </p>
      {borrowers.map((borrower) => {
        const name = borrowerName(borrower);
        const answers = borrower.declarations ?? {};
        return (
          <div key={borrower._id} className="min-w-0">
            {appliesTo(answers) ? (
              <AnswerControl
                question={question}
                label={`${name}: ${label}`}
                answers={answers}
                onAnswer={(answer) => onAnswer(borrower._id, answer)}
              />
            ) : (
              <span role="img" aria-label={`${name}: Not Applicable`} className="text-muted-foreground">
                —
              </span>
            )}
          </div>
        );
      })}
    </div>
  );
}
