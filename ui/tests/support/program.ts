// A program for the page to talk to: two saved competitions and the answers that a test gives.

import type { DrawProposal, DrawView } from '../../src/client/draw';
import type { Roster, RosterEntry, RosterProgram } from '../../src/client/roster';
import type { WorkspaceSlot } from '../../src/client/slots';

type Command = (args: any, headers: Record<string, string>) => unknown;

export const transferCode = 'A'.repeat(42) + '1';

export const roster: Roster = {
    exportId: 'export',
    exportedAt: '2026-05-20T09:00:00Z',
    competition: {
        id: 'competition',
        name: 'Кубок Заречья по выездке и конкуру',
        timezone: 'Europe/Moscow',
        startsOn: '2026-05-30',
        endsOn: '2026-05-31',
    },
    programs: [
        makeProgram('jumping', 'Маршрут 110 см', 'show_jumping', { day: '2026-05-31', arena: 'Конкурное поле' }),
        makeProgram('dressage', 'Средний приз', 'dressage', {
            startsAt: '2026-05-30T06:30:00Z',
            draw: {
                items: [
                    { performanceId: 'p2', position: 1, startNumber: '14', startsAt: '2026-05-30T06:30:00Z' },
                    { performanceId: 'p1', position: 2, startNumber: null, startsAt: null },
                ],
            },
        }),
        makeProgram('eventing', 'Троеборье, манежная езда', 'eventing'),
        makeProgram('empty', 'Предварительный приз', 'dressage'),
    ],
    entries: [
        makeEntry('dressage', 'p1', 'Семёнова Анна', 'Алмаз'),
        makeEntry('dressage', 'p2', 'Орлов Пётр', 'Буран', 'Заречье'),
        makeEntry('jumping', 'p3', 'Лебедева Ольга', 'Вихрь'),
        makeEntry('eventing', 'p4', 'Громов Илья', 'Гранит'),
    ],
};

function makeProgram(
    id: string,
    name: string,
    discipline: RosterProgram['discipline'],
    more: Partial<RosterProgram> = {},
): RosterProgram {
    const classes = [{ id: 'open', name: 'Общий зачёт', isTeam: false }];
    return { id, name, discipline, day: '2026-05-30', arena: null, startsAt: null, classes, draw: null, ...more };
}

function makeEntry(
    programId: string,
    performanceId: string,
    athleteName: string,
    horseName: string,
    teamName: string | null = null,
): RosterEntry {
    return { id: performanceId, programId, classId: 'open', performanceId, athleteName, horseName, teamName };
}

export function startProgram(answers: Record<string, Command> = {}) {
    const slots: WorkspaceSlot[] = [
        { id: 'legacy', rosterImported: true },
        { id: '0c4f7a1e-2b3d-4c5e-8f90-a1b2c3d4e5f6', rosterImported: true },
    ];
    const calls: { name: string; args: any; headers: Record<string, string> }[] = [];
    let openings = 0;
    const opened = (slotId: string) => ({ slotId, epoch: `epoch ${++openings}`, roster });
    const draws = new Map<string, DrawView>();
    const drawOf = (programId: string): DrawView => {
        const own = roster.entries.filter((entry) => entry.programId === programId);
        const rows = own.map(({ id }) => ({ performanceId: id, entryIds: [id], startNumber: null }));
        return draws.get(programId) ?? { revision: 0, rows, current: null, settings: null };
    };
    // "Draws" the starts in the order of the roster, without times.
    const previewDraw = (programId: string, proposal: DrawProposal) => {
        const order = proposal.order ?? drawOf(programId).rows.map((row) => row.performanceId);
        const list = {
            source: proposal.order ? 'manual' : 'generated',
            items: order.map((performanceId, i) => ({
                performanceId,
                position: i + 1,
                startNumber: null,
                startsAt: null,
            })),
            importedRevision: null,
            seed: null,
            uniform: null,
            finishesAt: null,
            coreVersion: null,
        } as const;
        return { proposal, list, token: JSON.stringify(proposal) };
    };
    const commands: Record<string, Command> = {
        get_desktop_draw: ({ programId }) => drawOf(programId),
        preview_desktop_draw: ({ programId, proposal }) => previewDraw(programId, proposal),
        save_desktop_draw: ({ programId, proposal }) => {
            const draw = drawOf(programId);
            if (proposal.expectedRevision !== draw.revision) refuse('draw_stale', 'Предпросмотр устарел.');
            const current = { ...previewDraw(programId, proposal).list };
            draws.set(programId, { ...draw, revision: draw.revision + 1, current, settings: proposal });
            return draws.get(programId);
        },
        list_workspace_slots: () => slots,
        find_workspace_slots_by_code: () =>
            slots.map(({ id }) => ({
                id,
                name: roster.competition.name,
                startsOn: '2026-05-30',
                endsOn: '2026-05-31',
            })),
        open_workspace_slot: ({ slotId }) => opened(slotId),
        import_workspace_slot: () => opened('f0000000-0000-4000-8000-000000000000'),
        lock_desktop_roster: () => null,
        get_desktop_readiness: () => ({
            appVersion: '0.1.0',
            schemaVersion: 12,
            programs: roster.programs.map(({ id, name, discipline }, i) => ({
                programId: id,
                name,
                admittedCount: roster.entries.filter((entry) => entry.programId === id).length,
                hasStartList: id === 'dressage',
                judgingReady: i % 2 === 1,
                timingReady: discipline === 'eventing' ? null : id === 'dressage',
                savedResultCount: i,
            })),
        }),
        ...answers,
    };
    window.trevalon = {
        async invoke(name, args, options) {
            calls.push({ name, args, headers: options?.headers ?? {} });
            const command = commands[name];
            if (!command) throw new Error(`no such command: ${name}`);
            return command(args, options?.headers ?? {});
        },
        readTimeZone: async () => [],
    };
    return { calls, commands, named: (name: string) => calls.filter((call) => call.name === name) };
}

export function refuse(code: string, message = ''): never {
    throw { code, message };
}
