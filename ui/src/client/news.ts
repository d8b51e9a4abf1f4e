// What the page asks the program again and again, while the user does something else. The program closes no competition
// while it answers a question about it.

const questions = new Set<Promise<unknown>>();
let paused = false;

// False while nothing may be asked.
export const mayAskForNews = () => !paused;

// Takes part in `withoutNews` with a question that has just been asked.
export function askForNews<T>(question: Promise<T>): Promise<T> {
    questions.add(question);
    const forget = () => void questions.delete(question);
    question.then(forget, forget);
    return question;
}

// An answer that waits for a silent computer is not waited for: the program breaks that off by itself.
const patience = 1000;

// Runs a step, such as closing the competition, once the last questions are answered, and lets nothing be asked meanwhile.
export async function withoutNews(step: () => Promise<unknown>) {
    paused = true;
    try {
        await Promise.race([Promise.allSettled(questions), new Promise((resolve) => setTimeout(resolve, patience))]);
        await step();
    } finally {
        paused = false;
    }
}
