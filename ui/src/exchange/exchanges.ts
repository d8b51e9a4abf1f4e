import type { ScoreLanStatus } from '../client/records';
import type { Watched } from '../client/useWatch';

// What the status of an exchange has, whatever carries it.
type ExchangeStatus = Pick<ScoreLanStatus, 'received' | 'revision' | 'lastSuccessfulAt' | 'message'> & {
    state: string;
};

// A way on which marks or protocols travel while the competition is open, in words.
export interface Carrier<Status extends ExchangeStatus> {
    title: string;
    unread?: string; // until the first answer
    unreadable: string;
    describe: (status: Status) => string; // unless the program has a message of its own
}

// What is exchanged: marks in dressage, or protocols in show jumping.
export type ExchangeKind = 'score' | 'jumping';

// An exchange that the program runs by itself, as its panel and the summary show it.
export interface Exchange<Status extends ExchangeStatus = ExchangeStatus> {
    title: string;
    status?: Status; // the last one that is known
    running: boolean;
    startable: boolean; // also while it runs, once it can't go on as it was started
    text: string | null; // the state in words, null when it could not be read
    problem: string | null; // then, in its place
}

export interface StartableExchange<Status extends ExchangeStatus, Connection> extends Exchange<Status> {
    start: (connection: Connection) => Promise<void>;
    stop: () => Promise<void>;
}

export const describeExchange = <Status extends ExchangeStatus>(
    { title, unread, unreadable, describe }: Carrier<Status>,
    { value: status, failed }: Watched<Status>,
): Exchange<Status> => ({
    title,
    status,
    running: status !== undefined && status.state !== 'stopped',
    startable: status === undefined || status.state === 'stopped' || status.state === 'denied',
    text: failed ? null : status ? status.message || describe(status) : (unread ?? null),
    problem: failed ? unreadable : null,
});
