import { expect, test } from 'vitest';
import type { DrawLanFailoverState, OfficeDraw } from '../src/client/records';
import { describeOrder, describeStakes, describeSuccession, steps, type Saying } from '../src/coordination/orderState';
import { emptyList, firstDraw, noReserve, roster } from './support/program';

type Standing = Parameters<typeof describeOrder>[2];

const received: OfficeDraw = {
    inForce: { revision: 4, list: emptyList, settings: firstDraw },
    overrulesSaved: false,
    hasCoordinated: false,
};
const another = { ...received, overrulesSaved: true };
const tried = { inForce: null, overrulesSaved: false, hasCoordinated: true };
const restored = { ...tried, hasCoordinated: false, isRestored: true };

const nobody: Standing = {
    role: { commands: 'desktop', mayCoordinate: true, mayFollow: true },
    roles: { coordinator: null, failover: noReserve },
    failed: false,
    own: null,
    stopped: null,
    connection: null,
    link: 'off',
    reason: null,
    replaceOrders: null,
};
const at = (mode: 'normal' | 'protected' | 'promoted' | 'relay') => ({ address: '10.0.0.3', code: 'code', mode });
const coordinates = (mode: 'normal' | 'protected' | 'promoted'): Standing => ({
    ...nobody,
    own: at(mode),
    link: 'online',
});
const unused = (mode: 'normal' | 'protected'): Standing => ({
    ...coordinates(mode),
    own: { ...at(mode), isUnused: true },
});
const follows: Standing = { ...nobody, connection: { address: '10.0.0.1', code: 'code' }, link: 'online' };
const reserves: Standing = { ...nobody, roles: { coordinator: at('relay'), failover: noReserve } };
const onLoan: Standing = {
    ...nobody,
    role: { commands: 'managed', mayCoordinate: false, mayFollow: true },
    roles: undefined,
};

const withoutPermit = { commands: 'managed', mayCoordinate: false, mayFollow: false } as const;

// "!" for what is urgent, and the button in brackets.
const tell = (saying?: Saying) =>
    saying && [saying.isUrgent && '!', saying.text, saying.step && `[${steps[saying.step]}]`].filter(Boolean).join(' ');

const onlyHere = 'Порядок ниже сохранён только на этом компьютере.';
const maybe = 'Возможно, уже действует другой порядок.';
const silent = 'Координатор 10.0.0.1 не отвечает.';
const whileItRuns = 'Другие компьютеры получают порядок отсюда, только пока здесь запущен координатор.';
const followAnother = 'Если старты координирует другой компьютер, подключитесь к нему.';
const keepOne = 'Если запущен и другой, оставьте только один и подключите к нему остальные компьютеры.';

test.each<[string, OfficeDraw | undefined, boolean, Standing, string?, string?]>([
    ['a desk alone', undefined, true, nobody],
    ['one whose part is not known yet', received, true, { ...nobody, roles: undefined }],
    [
        'one that once coordinated',
        tried,
        true,
        nobody,
        `${whileItRuns} ${followAnother} [Перейти к запуску координатора]`,
    ],
    [
        'a copy on loan that once coordinated, and can follow nobody',
        tried,
        true,
        { ...nobody, role: { commands: 'managed', mayCoordinate: true, mayFollow: false } },
        `${whileItRuns} [Перейти к запуску координатора]`,
    ],
    [
        'one with the backup of a coordinator',
        restored,
        true,
        nobody,
        `Соревнование восстановлено из резервной копии. ${followAnother} [Подключиться к координатору]`,
    ],
    ['the same, once it is connected', restored, false, { ...follows, link: 'connecting' }],
    ['one that may only look at the competition', received, true, { ...nobody, role: null, roles: undefined }],
    ['a coordinator without an order', undefined, false, coordinates('normal')],
    [
        'a coordinator that has confirmed none',
        undefined,
        true,
        coordinates('normal'),
        undefined,
        '! Остальные компьютеры этот порядок ещё не получили. [Отправить остальным]',
    ],
    [
        'a coordinator',
        received,
        true,
        coordinates('normal'),
        undefined,
        'Этот порядок получают подключённые компьютеры.',
    ],
    [
        'a coordinator that nobody asks',
        received,
        true,
        unused('normal'),
        undefined,
        `К этому координатору никто не подключён. ${keepOne}`,
    ],
    [
        'a coordinator that only its reserve knows',
        received,
        true,
        unused('protected'),
        `К этому координатору подключён только резерв. ${keepOne}`,
    ],
    [
        'a coordinator with a newer order',
        another,
        true,
        coordinates('normal'),
        'Порядок ниже получают подключённые компьютеры.',
        '! Остальные компьютеры этот порядок ещё не получили. Подтверждён прежний, редакция 4. [Отправить остальным]',
    ],
    [
        'a coordinator with a reserve, where the saved order may be an old one',
        another,
        true,
        coordinates('promoted'),
        'Порядок ниже получают подключённые компьютеры.',
        `${onlyHere} Действует подтверждённый. [Предложить координатору]`,
    ],
    [
        'a coordinator whose reserve is silent',
        another,
        true,
        { ...coordinates('protected'), link: 'waiting', reason: 'Резервный компьютер 10.0.0.2 не отвечает.' },
        `! ${maybe} Резервный компьютер 10.0.0.2 не отвечает. [Проверить резерв]`,
        onlyHere,
    ],
    ['a station', received, true, follows, 'Порядок ниже подтверждён координатором и обновляется сам.'],
    [
        'a station with an order of its own',
        another,
        true,
        follows,
        'Порядок ниже подтверждён координатором и обновляется сам.',
        `${onlyHere} Действует подтверждённый. [Предложить координатору]`,
    ],
    [
        'a station whose connection begins',
        received,
        true,
        { ...follows, link: 'connecting' },
        'Порядок ниже подтверждён координатором.',
    ],
    [
        'a station with the first order of all',
        undefined,
        true,
        follows,
        undefined,
        'Координатор ещё не подтвердил порядок этой программы. Порядок ниже — пока предложение. [Предложить координатору]',
    ],
    [
        'a station without any order',
        undefined,
        false,
        follows,
        'Координатор ещё не подтвердил порядок этой программы. Он появится здесь сам.',
    ],
    [
        'a station that hears nothing more',
        another,
        true,
        { ...follows, link: 'waiting', reason: silent },
        `! ${maybe} ${silent} [Проверить подключение]`,
        onlyHere,
    ],
    [
        'a station with orders that the coordinator does not know',
        received,
        true,
        { ...follows, link: 'conflict', replaceOrders: () => {} },
        `! На этом компьютере порядки прежнего координатора, а не 10.0.0.1. [Проверить подключение]`,
    ],
    [
        'a station that was disconnected',
        received,
        true,
        nobody,
        `! ${maybe} Этот компьютер не подключён к координатору. [Подключиться к координатору]`,
    ],
    [
        'a copy on loan without its right',
        received,
        true,
        { ...onLoan, link: 'denied' },
        `! ${maybe} Нет доступа к координатору. [Подключиться к координатору]`,
    ],
    [
        'a copy on loan that needs a new permit',
        received,
        true,
        { ...nobody, role: withoutPermit },
        `! ${maybe} Обновите допуск этого компьютера к локальному обмену: раздел «Обмен».`,
    ],
    [
        'one that has coordinated',
        tried,
        true,
        { ...nobody, role: withoutPermit },
        'Обновите допуск этого компьютера к локальному обмену: раздел «Обмен».',
    ],
    [
        'the main computer that has its role again',
        received,
        true,
        { ...nobody, stopped: 'mainWithRole' },
        `! ${maybe} Этот компьютер назначен основным координатором. Сейчас координатор на нём не запущен. ${followAnother} [Перейти к запуску координатора]`,
    ],
    [
        'the main computer after a restart',
        received,
        true,
        { ...nobody, stopped: 'main' },
        `! ${maybe} Этот компьютер координировал старты вместе с резервом. Сейчас координатор на нём не запущен. Если роль принял резерв, подключитесь к нему или верните роль. [Перейти к запуску координатора]`,
    ],
    [
        'a reserve that hears nothing of the orders',
        undefined,
        true,
        reserves,
        'Чтобы видеть подтверждённые старты и предлагать свои, подключите этот компьютер к координатору. [Подключиться к координатору]',
    ],
])('%s is told what the start order means there', (_, known, hasSaved, standing, inForce, saved) => {
    const state = describeOrder(known, hasSaved, standing);
    expect([tell(state.inForce), tell(state.saved)]).toEqual([inForce, saved]);
});

test.each<[string, Partial<DrawLanFailoverState>, RegExp | undefined]>([
    ['any station', {}, /его заменит резервный. .* любой, который получал старты/],
    [
        'a reserve that was never connected',
        { reserve: 'prepared' },
        /его заменит любой другой, .* Этот сможет только в новой копии/,
    ],
    ['a reserve', { reserve: 'paired' }, /примите его роль/],
    ['a reserve that has taken over', { reserve: 'promoted' }, /примите его роль/],
    [
        'a reserve that has given the role back',
        { reserve: 'promoted', retired: true },
        /Этот сможет только в новой копии/,
    ],
    ['the main computer', { protectedPrimary: true }, /^Если сломан резерв, .* копию его журнала\. /],
    [
        'the main computer that asks for its role',
        { protectedPrimary: true, awaitingReturn: true },
        /на другом компьютере/,
    ],
    ['the main computer with a second reserve', { protectedPrimary: true, rearming: true }, /на другом компьютере/],
    ['the main computer that has its role back', { protectedPrimary: true, reserve: 'promoted' }, undefined],
    [
        'a reserve that has orders of another coordinator',
        { reserve: 'paired', ordersAtStake: ['jumping'] },
        /его заменит любой другой, .* Этот сможет только в новой копии/,
    ],
    [
        'the main computer that has orders of another coordinator',
        { protectedPrimary: true, ordersAtStake: ['jumping'] },
        /его заменит любой другой, который получал старты\.$/,
    ],
])('%s learns who can take the place of its coordinator', (_, failover, expected) => {
    const text = describeSuccession({ coordinator: null, failover: { ...noReserve, ...failover } });
    expect(text).toEqual(expected && expect.stringMatching(expected));
});

test('a computer with a role learns which orders its steps may cost', () => {
    const programs = roster.programs;
    const describe = (failover: Partial<DrawLanFailoverState>) =>
        describeStakes({ coordinator: null, failover: { ...noReserve, ...failover } }, programs);
    const stakes =
        'Здесь действуют порядки другого координатора. Шаги ниже могут их сменить: «Маршрут 110 см». Чтобы они остались, пусть координатором будет другой компьютер, у которого они есть';
    expect(describe({ reserve: 'paired' })).toBeUndefined();
    expect(describe({ reserve: 'paired', ordersAtStake: ['jumping'] })).toBe(
        `${stakes}, или этот в новой копии: создайте резервную копию, восстановите её и запустите координатор там.`,
    );
    expect(describe({ protectedPrimary: true, ordersAtStake: ['jumping'] })).toBe(
        `${stakes}. Если такого нет, сначала выгрузите листы здесь.`,
    );
});
