import type { Ref } from 'react';
import { isAccessCode } from '../base/codes';
import { useBusy } from '../client/busy';
import type { DrawLanAccess } from '../client/records';
import { AddressInput } from '../controls/AddressInput';
import { CodeInput } from '../controls/CodeInput';

interface Props {
    labels: { address: string; code: string };
    typed: DrawLanAccess;
    onType: (typed: DrawLanAccess) => void;
    codeIsKnown?: boolean; // and goes on to hold when none is typed
    addressRef?: Ref<HTMLInputElement>;
}

// Asks for another computer of the office: where it is reached, and the code that lets this one in.
export const CoordinatorInputs = ({ labels, typed, onType, codeIsKnown, addressRef }: Props) => (
    <>
        <label>
            {labels.address}
            <AddressInput
                ref={addressRef}
                placeholder="192.168.1.20"
                required
                disabled={useBusy()}
                value={typed.address}
                onChange={(event) => onType({ ...typed, address: event.target.value })}
            />
        </label>
        <label>
            {labels.code}
            <CodeInput
                required={!codeIsKnown}
                placeholder={codeIsKnown ? 'прежний' : undefined}
                minLength={22}
                maxLength={22}
                disabled={useBusy()}
                value={typed.code}
                onChange={(event) => onType({ ...typed, code: event.target.value })}
            />
        </label>
    </>
);

export const trimCoordinator = ({ address, code }: DrawLanAccess) => ({ address: address.trim(), code: code.trim() });

// Whether it can be asked at all.
export const isComplete = ({ address, code }: DrawLanAccess) => address !== '' && isAccessCode(code);
