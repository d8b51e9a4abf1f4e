import { useCallback, useEffect, useRef } from 'react';
import type { RosterProgram } from '../client/records';
import { useLoad } from '../client/useLoad';
import { useWorkspaceInvoker } from '../client/workspace';
import { useOffice } from '../coordination/Office';
import { namePrograms } from '../coordination/orderState';

interface Props {
    programs: RosterProgram[];
    isManaged: boolean;
}

// How an office that shares its start orders comes to a newer roster. They go along from a computer that has the newest ones and no part
// in the office any more: the coordinator or, where that has a reserve and can't leave it, any other that was connected to the end. What
// everybody does with the copy stands where it is saved. A copy on loan gets its roster from the site instead.
export function OfficeAdvice({ programs, isManaged }: Props) {
    const { roles, own, link, status, advice } = useOffice();
    const hasReserve = roles !== undefined && (roles.failover.protectedPrimary || roles.failover.reserve !== 'none');
    // By its own advice, a computer that is connected loses the coordinator, and goes on with the next step. That leads to another section,
    // and is read again from there. One that refuses it has been started again, and what that confirms doesn't come here.
    const wasConnected = useRef(advice.isRecent());
    wasConnected.current = (wasConnected.current || link === 'online') && status !== 'refused';
    useEffect(() => () => advice.note(wasConnected.current), [advice]);

    if (own && !hasReserve) {
        return (
            <>
                {isManaged && <WhoStaysBehind />}
                <HowConfirmedOrdersStay programs={programs} />
                <p>Остановите координатор в разделе «Старты» и сравните выгрузки ещё раз.</p>
                {!isManaged && <WhatStaysBehind />}
            </>
        );
    }
    // Whoever was in a pair with a reserve, and follows another coordinator by now, can't take the orders of that one along.
    const wasInPair = !own && roles?.failover.ordersAtStake !== undefined;
    if (isManaged || wasInPair) {
        return <p>Сравните выгрузки на компьютере, который подтверждает старты.</p>;
    }
    if (hasReserve) {
        return (
            <>
                <WhatStaysBehind />
                <p>Сравните выгрузки на третьем компьютере, подключённом к координатору. Если такого нет:</p>
                <ol>
                    <li>Подключите резерв к координатору в разделе «Старты», если он сам не координатор.</li>
                    <li>Остановите координатор.</li>
                    <li>
                        На резерве создайте резервную копию, восстановите её как новое соревнование, запустите в нём
                        координатор с подтверждёнными порядками, остановите его и сравните выгрузки.
                    </li>
                </ol>
            </>
        );
    }
    if (!wasConnected.current) {
        return (
            <>
                <p>
                    Порядок стартов здесь может быть прежним. Подключите этот компьютер к координатору и сравните
                    выгрузки ещё раз.
                </p>
                <p>
                    Если компьютер координатора сломан, его заменит резервный. Если резерва нет, возьмите тот, где
                    подтверждённая редакция стартов самая новая: запустите на нём координатор с подтверждёнными
                    порядками, остановите его и сравните выгрузки.
                </p>
            </>
        );
    }
    return (
        <>
            <WhatStaysBehind />
            <ol>
                <li>Остановите координатор на компьютере, который подтверждает старты.</li>
                <li>
                    Здесь запустите координатор с подтверждёнными порядками, остановите его и сравните выгрузки ещё раз.
                </li>
            </ol>
        </>
    );
}

// Without its coordinator, this computer goes by the orders that were saved here last, and so does the copy. A confirmed one can't always
// be sent again to become the last: the coordinator refuses that where it came from a station under the same number.
function HowConfirmedOrdersStay({ programs }: Pick<Props, 'programs'>) {
    const invoke = useWorkspaceInvoker();
    const { confirmed } = useOffice();
    const read = useCallback(async () => {
        const replaced: string[] = [];
        for (const programId of confirmed.keys()) {
            const { office } = await invoke('get_desktop_draw', { programId });
            if (office?.overrulesSaved) replaced.push(programId);
        }
        return namePrograms(programs, (id) => replaced.includes(id));
    }, [invoke, programs, confirmed]);
    const { value: replaced } = useLoad(read, '');
    if (!replaced) return null;
    return (
        <p>
            После остановки координатора неподтверждённый порядок заменит подтверждённый: {replaced}. Если так не нужно,
            сначала повторите подтверждённый в разделе «Старты» через «Ручную перестановку» и сохраните.
        </p>
    );
}

// A copy that is made elsewhere lacks what the coordinator has saved and not sent yet, such as tomorrow's draw.
const WhatStaysBehind = () => (
    <p>Из результатов и неподтверждённых стартов в обновлённую копию войдут только сохранённые там, где её делают.</p>
);

// A computer gets no second copy of a competition on loan, and its permit is good for the first one alone. Another user of the
// system has a data folder of his own.
export const WhoStaysBehind = () => (
    <p>
        Остальные компьютеры останутся с прежним составом и своими результатами, и обмена стартами с ними в новой копии
        не будет. Чтобы перейти вместе, пригласите их заново: на том же компьютере приглашение принимают под другим
        пользователем системы.
    </p>
);
