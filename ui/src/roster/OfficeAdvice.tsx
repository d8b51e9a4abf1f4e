import { useCallback, type ReactNode } from 'react';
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
// in the office any more: the coordinator or, where that has a reserve and can't leave it, any other that was connected to the end. No
// computer can know whether it has them, so each reads the same whatever it remembers. What everybody does with the copy stands where it
// is saved. A copy on loan gets its roster from the site instead.
export function OfficeAdvice({ programs, isManaged }: Props) {
    const { roles, own } = useOffice();
    const hasReserve = roles !== undefined && (roles.failover.protectedPrimary || roles.failover.reserve !== 'none');

    if (own && !hasReserve) {
        return (
            <>
                {isManaged ? <WhoStaysBehind /> : <BeforeTheCopy />}
                <HowConfirmedOrdersStay programs={programs} />
                <p>Остановите координатор в разделе «Старты» и сравните выгрузки ещё раз.</p>
            </>
        );
    }
    // Whoever was in a pair with a reserve, and follows another coordinator by now, can't take the orders of that one along.
    const wasInPair = !own && roles?.failover.ordersAtStake !== undefined;
    if (isManaged || wasInPair) {
        return (
            <>
                {!isManaged && <WhoComesLater />}
                <p>Сравните выгрузки на компьютере, который подтверждает старты.</p>
            </>
        );
    }
    if (hasReserve) {
        return (
            <>
                <BeforeTheCopy />
                <p>Сравните выгрузки на третьем компьютере, подключённом к координатору. Если такого нет:</p>
                <ol>
                    <li>
                        Если резерв сам не координатор, запустите координатор и на резерве подключитесь к нему в разделе
                        «Старты».
                    </li>
                    <li>Остановите координатор.</li>
                    <li>
                        На резерве создайте резервную копию, восстановите её как новое соревнование, запустите в нём
                        координатор с подтверждёнными порядками, остановите его и сравните выгрузки.
                    </li>
                </ol>
            </>
        );
    }
    return (
        <>
            <BeforeTheCopy />
            <ol>
                <li>Подключите этот компьютер к координатору, чтобы он получил последние старты.</li>
                <li>Остановите координатор на компьютере, который подтверждает старты.</li>
                <li>
                    Здесь запустите координатор с подтверждёнными порядками, остановите его и сравните выгрузки ещё раз.
                </li>
            </ol>
            <p>
                Если компьютер координатора сломан, его заменит резервный. Если резерва нет, начните с третьего шага на
                том, где порядки совпадают с последними подтверждёнными.
            </p>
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

// A computer that was off meanwhile follows the others.
const WhoComesLater = () => (
    <p>Если остальные уже перешли на новый состав, восстановите здесь их копию и подключитесь к координатору.</p>
);

// The copy has only what is saved where it is made, and what the coordinator has confirmed.
export const BeforeTheCopy = ({ children }: { children?: ReactNode }) => (
    <>
        <WhoComesLater />
        {children}
        <p>Сначала соберите результаты там, где делают копию. Чужие неподтверждённые старты в неё не войдут.</p>
    </>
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
