import { useOffice } from '../coordination/Office';

// How an office that shares its start orders comes to a newer roster. They go along from a computer that has them and no part in
// the office any more, and the copy that is saved there is for everybody. The backup of a reserve has them only if it was connected
// to the coordinator like any other computer. A copy on loan gets its roster from the site instead.
export function OfficeAdvice({ isManaged }: { isManaged: boolean }) {
    const { roles, own, link } = useOffice();
    const hasReserve = roles !== undefined && (roles.failover.protectedPrimary || roles.failover.reserve !== 'none');
    const isStation = !hasReserve && !own;
    return (
        <>
            {hasReserve && (
                <>
                    <p>
                        Остановите координатор и приём на резерве. На другом компьютере, который получал старты,
                        запустите координатор, остановите его и сравните выгрузки.
                    </p>
                    <p>
                        Если такого нет, до остановки подключите резерв к координатору, чтобы он получил старты. Затем
                        восстановите резервную копию с резерва как новое соревнование. В нём запустите координатор,
                        остановите его и сравните выгрузки.
                    </p>
                </>
            )}
            {!hasReserve && own && <p>Остановите координатор в разделе «Старты» и сравните выгрузки ещё раз.</p>}
            {isStation && (
                <p>Остановите координатор на компьютере, который подтверждает старты, и сравните выгрузки там.</p>
            )}
            {isStation && !isManaged && link !== 'online' && (
                <p>
                    Если такого компьютера больше нет, запустите координатор здесь, остановите его и сравните выгрузки
                    ещё раз.
                </p>
            )}
            {!isManaged && (
                <p>
                    Обновлённую копию восстановите на всех компьютерах. Из результатов в ней будут только те, что
                    сохранены там, где она сделана.
                </p>
            )}
        </>
    );
}
