import type { Ref } from 'react';
import { useBusy } from '../client/busy';
import type { ConfirmedDraw, DrawRow, Roster, RosterProgram } from '../client/records';
import { StartListDocument } from '../lists/StartListDocument';
import { OrderSaying } from './OrderSaying';
import type { SharedOrder } from './useSharedOrder';

interface Props {
    shared: SharedOrder;
    roster: Roster;
    program: RosterProgram;
    rows: DrawRow[];
    confirmed: ConfirmedDraw | null; // unless it is the saved order, which is shown anyway
    exportRef: Ref<HTMLButtonElement>;
    onExport: () => void;
}

// The order of the office, as its coordinator has confirmed it.
export function OfficeOrder({ shared, confirmed, exportRef, onExport, ...known }: Props) {
    const busy = useBusy();
    return (
        <>
            <OrderSaying id={shared.orderId} shared={shared} saying={shared.state.inForce} />
            {confirmed && (
                <div className="draw-controls">
                    <StartListDocument
                        {...known}
                        list={confirmed.list}
                        revision={confirmed.revision}
                        mode="confirmed"
                    />
                    <button
                        type="button"
                        className="button-secondary"
                        disabled={busy}
                        ref={exportRef}
                        onClick={onExport}
                    >
                        Выгрузить подтверждённый лист
                    </button>
                </div>
            )}
        </>
    );
}
