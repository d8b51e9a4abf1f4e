import { act, renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';
import type { ErrorCode, ResultInput, ResultSaveCommand, SavedResult } from '../src/client/records';
import { useProtocolSaving } from '../src/results/useProtocolSaving';
import { useSaveTurns } from '../src/results/useSaveTurns';
import { refuse } from './support/program';

// A protocol of one mark, to which one thing happens after the other: a digit is typed, one of the events below, or else the next answer
// of the program, which is `saved` or the code of a refusal.
function startProtocol() {
    const field = 'mark:C:1';
    const read = (mark = '') => {
        const sheets = [{ assignmentId: 'C', marks: [{ elementId: '1', mark }] }];
        const input: ResultInput = { discipline: 'dressage', sheets, officialRecord: null };
        return { input, operatorName: 'Анна', reason: 'Описка', expectedSetupRevision: null };
    };

    const sent: string[] = [];
    const answers: ((answer: string) => void)[] = [];
    async function submit(command: ResultSaveCommand): Promise<SavedResult> {
        const { expectedRevision, paperConfirmed, input } = command;
        const [, mark] = /"mark":"(.*?)"/.exec(JSON.stringify(input))!;
        sent.push(`${paperConfirmed ? 'paper' : 'draft'} ${mark} over ${expectedRevision}`);
        const answer = await new Promise<string>((resolve) => answers.push(resolve));
        return answer === 'saved'
            ? { ...command, revision: expectedRevision + 1, summary: null }
            : refuse(answer as ErrorCode);
    }
    let current: SavedResult | null = null;
    const { result, rerender } = renderHook(() =>
        useProtocolSaving({ current, submit, inTurn: useSaveTurns().inTurn }),
    );

    function save(paperConfirmed: boolean, looks = true) {
        const { texts, save } = result.current;
        void save({ ...read(texts.get(field)), paperConfirmed }, { looks, onSaved: () => {}, onRefused: () => {} });
    }
    function saveAsColleague(paperConfirmed: boolean) {
        current = { ...read('1'), paperConfirmed, revision: 1, summary: null };
        rerender();
    }
    const events: Record<string, () => void> = {
        draft: () => save(false),
        paper: () => save(true),
        unseenPaper: () => save(true, false),
        wrongPaper: () => result.current.fail(true),
        comes: () => result.current.noteComing(),
        colleaguesDraft: () => saveAsColleague(false),
        colleaguesPaper: () => saveAsColleague(true),
        takeColleagues: () => result.current.takeColleagues(),
    };
    const happen = (event: string) =>
        act(async () => {
            if (/\d/.test(event)) result.current.type(field, event);
            else if (event in events) events[event]!();
            else answers.shift()!(event);
        });
    function describe() {
        const { outdated, hasFailed, isTyped, texts } = result.current;
        const state = outdated ? 'outdated' : hasFailed ? 'failed' : isTyped ? 'typed' : 'saved';
        return `${state}: ${texts.get(field)}`;
    }
    return { happen, sent, describe };
}

test.each([
    ['7 draft 8 saved', 'typed: 8', ['draft 7 over 0']],
    ['7 draft 8 storage_unavailable', 'failed: 8', ['draft 7 over 0']],
    ['7 draft 8 draft saved saved', 'saved: 8', ['draft 7 over 0', 'draft 8 over 1']],
    ['7 draft draft saved', 'saved: 7', ['draft 7 over 0']],
    // The last press tells whether something is left to save.
    ['7 draft 8 draft storage_unavailable', 'typed: 8', ['draft 7 over 0', 'draft 8 over 0']],
    ['7 draft wrongPaper saved', 'failed: 7', ['draft 7 over 0']],
    ['7 draft wrongPaper draft saved saved', 'saved: 7', ['draft 7 over 0', 'draft 7 over 1']],
    // What waits for a decision is kept as a draft, unless that would take a result away.
    ['7 paper score_sync_pending saved', 'failed: 7', ['paper 7 over 0', 'draft 7 over 0']],
    ['7 paper saved 8 paper score_sync_pending', 'failed: 8', ['paper 7 over 0', 'paper 8 over 1']],
    // Nobody corrects what he hasn't seen.
    ['comes colleaguesPaper 8 paper', 'typed: 8', ['paper 8 over 1']],
    ['comes colleaguesPaper 8 unseenPaper', 'typed: 8', ['paper 8 over 0']],
    ['7 paper colleaguesDraft results_stale takeColleagues', 'saved: 1', ['paper 7 over 0']],
])('a protocol after: %s', async (events, state, commands) => {
    const { happen, sent, describe } = startProtocol();
    for (const event of events.split(' ')) await happen(event);
    expect([describe(), sent]).toEqual([state, commands]);
});
