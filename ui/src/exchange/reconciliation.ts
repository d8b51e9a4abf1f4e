import { readErrorCode } from '../client/errors';
import type { Answer, Arguments } from '../client/invoke';

export type ScoreDiscipline = Arguments<'exchange_managed_scores_automatically'>['discipline'];

export interface ReconciliationState {
    phase: 'idle' | 'waiting' | 'exchanging' | 'ready' | 'retrying' | 'stopped';
    lastCompletedAt: number | null;
    reason?: string; // the error that stopped it, or `in_flight` while a request outlives the stop
}

export const idle: ReconciliationState = { phase: 'idle', lastCompletedAt: null };

interface Options {
    disciplines: ScoreDiscipline[];
    exchange: (discipline: ScoreDiscipline) => Promise<Answer<'exchange_managed_scores_automatically'>>;
    isBlocked: () => boolean; // something else works with the copy
    onReceived: (discipline: ScoreDiscipline) => void;
    onChange: (state: ReconciliationState) => void;
}

const ordinaryPause = 30_000;
const longestPause = 120_000;

// Exchanges the journals of a copy on loan again and again, one discipline after the other, from `start` to `stop`. A service out
// of reach is tried ever more seldom; any failure that does not pass by itself ends it.
export class ReconciliationScheduler {
    #state = idle;
    #enabled = false;
    #disposed = false;
    #inFlight = false;
    #run = 0; // grows with every end, so that a cycle knows whether it is still wanted
    #requestedAt = -Infinity;
    #retryPause = ordinaryPause;
    #timer?: { due: number; id: ReturnType<typeof setTimeout> };

    constructor(private readonly options: Options) {}

    start() {
        if (this.#enabled || this.#disposed) return;
        this.#enabled = true;
        this.#retryPause = ordinaryPause;
        this.#publish('waiting');
        if (!this.#inFlight) this.#schedule(0);
    }

    stop() {
        this.#halt();
        this.#publish('idle', this.#inFlight ? 'in_flight' : undefined);
    }

    dispose() {
        this.#disposed = true;
        this.#halt();
    }

    // The network is back.
    wake() {
        if (!this.#enabled || this.#state.phase !== 'retrying' || !this.#timer) return;
        const due = Math.max(performance.now(), this.#requestedAt + ordinaryPause);
        if (due < this.#timer.due) this.#schedule(due - performance.now());
    }

    #halt() {
        this.#run++;
        this.#enabled = false;
        clearTimeout(this.#timer?.id);
        this.#timer = undefined;
    }

    #publish(phase: ReconciliationState['phase'], reason?: string) {
        this.#state = { ...this.#state, phase, reason };
        if (!this.#disposed) this.options.onChange(this.#state);
    }

    #schedule(pause: number) {
        clearTimeout(this.#timer?.id);
        this.#timer = { due: performance.now() + pause, id: setTimeout(() => void this.#cycle(), pause) };
    }

    #backOff() {
        const pause = this.#retryPause;
        this.#retryPause = Math.min(2 * pause, longestPause);
        this.#publish('retrying');
        return pause;
    }

    async #cycle() {
        this.#timer = undefined;
        const run = this.#run;
        this.#inFlight = true;
        const pause = await this.#exchangeAll(() => this.#run === run);
        this.#inFlight = false;
        if (this.#enabled) this.#schedule(this.#run === run ? pause : 0);
        else if (this.#state.phase === 'idle') this.#publish('idle');
    }

    // Answers how long to wait for the next time.
    async #exchangeAll(isWanted: () => boolean) {
        const { disciplines, exchange, isBlocked, onReceived } = this.options;
        for (const discipline of disciplines) {
            if (isBlocked()) {
                this.#publish('waiting');
                return ordinaryPause;
            }
            if (!navigator.onLine) return this.#backOff();
            this.#publish('exchanging');
            this.#requestedAt = performance.now();
            try {
                const { received, completedAt } = await exchange(discipline);
                if (this.#disposed) return 0;
                this.#state = { ...this.#state, lastCompletedAt: completedAt };
                if (received > 0) onReceived(discipline);
            } catch (rejection) {
                if (isWanted()) return this.#explain(readErrorCode(rejection));
            }
            if (!isWanted()) return 0;
        }
        this.#retryPause = ordinaryPause;
        this.#publish('ready');
        return ordinaryPause;
    }

    #explain(code?: string) {
        if (code === 'managed_access_unavailable') return this.#backOff();
        if (code === 'workspace_busy') {
            this.#publish('waiting');
        } else {
            this.#halt();
            this.#publish('stopped', code);
        }
        return ordinaryPause;
    }
}
