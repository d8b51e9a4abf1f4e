import { useRef, type FormEvent } from 'react';
import { isTransferCode, wrongTransferCode } from '../base/codes';
import { findFileProblem, readFileText, type FileRule } from '../client/files';
import { useBusy } from '../client/busy';
import { readErrorCode } from '../client/errors';
import { invokeCommand } from '../client/invoke';
import { ActionProblem, type Problem } from '../client/useAction';
import { useWorkspaceAction } from '../client/workspace';
import type { OpenCompetition } from '../competition/useCompetitions';
import { CodeInput } from '../controls/CodeInput';
import { FilePicker } from '../controls/FilePicker';

interface CompareProps {
    mode: 'compare';
    disabled: boolean; // there is nothing left to compare with
    onCompare: (packageText: string, transferCode: string) => Promise<void>;
    onClear: () => void; // what was compared before is out of date
}

type Props =
    | { mode: 'import'; onOpen: OpenCompetition }
    | { mode: 'open'; slotId: string; onOpen: OpenCompetition }
    | CompareProps;

const wordings = {
    import: {
        title: 'Перенос из веб-кабинета',
        hint: 'Вставьте код, сохранённый отдельно от файла. Он понадобится и после перезапуска приложения.',
        submit: 'Импортировать состав',
        busy: 'Открываем…',
        failure: 'Не удалось импортировать состав. Повторите попытку.',
        wrongPackage: { text: 'Проверьте, что файл и код относятся к одной выгрузке.' },
    },
    open: {
        title: 'Состав на этом компьютере',
        hint: 'Вставьте код, с которым перенесли этот состав.',
        submit: 'Открыть состав',
        busy: 'Открываем…',
        failure: 'Не удалось открыть состав. Повторите попытку.',
        wrongPackage: { text: 'Проверьте код переноса.', field: 'roster-code' },
    },
    compare: {
        title: 'Сравнение выгрузок',
        hint: 'Вставьте код выбранной выгрузки.',
        submit: 'Сравнить выгрузки',
        busy: 'Сравниваем…',
        failure: 'Не удалось сравнить выгрузки. Повторите попытку.',
        wrongPackage: { text: 'Проверьте, что файл и код относятся к одной выгрузке.' },
    },
};

const packageFile: FileRule = {
    extension: '.trevalon',
    maxBytes: 5_600_000,
    wrongType: 'Выберите файл с расширением .trevalon.',
    empty: 'Выбранный файл пуст. Скачайте файл состава заново.',
    tooLarge: 'Файл превышает допустимый размер 5,6 МБ.',
};

const failures: Record<string, Problem> = {
    read_file: { text: 'Не удалось прочитать файл. Выберите его заново.', field: 'roster-file' },
    invalid_transfer_code: { text: 'Проверьте код переноса.', field: 'roster-code' },
    unsupported_roster_version: {
        text: 'Эта версия файла не поддерживается. Сверьте версию приложения с версией выгрузки.',
    },
    roster_different_competition: { text: 'На этом компьютере уже сохранён состав другого соревнования.' },
    roster_conflict: {
        text: 'Для этого соревнования уже сохранена другая версия состава. Откройте её и выберите «Сравнить с другой выгрузкой».',
    },
    workspace_busy: {
        text: 'Дождитесь окончания операции. Если состав уже открыт, закройте его перед переключением.',
    },
    workspace_changed: { text: 'Рабочий состав изменился. Откройте нужное соревнование повторно.' },
    roster_not_imported: { text: 'На этом компьютере пока нет сохранённого состава.' },
    roster_platform_unavailable: { text: 'Для открытия состава используйте Trevalon для Windows.' },
    storage_unavailable: { text: 'Не удалось открыть или сохранить состав на этом компьютере.' },
};

function explainFailure(mode: Props['mode'], rejection: unknown): string | Problem {
    const reason = readErrorCode(rejection) ?? '';
    if (reason === 'invalid_roster_package') return wordings[mode].wrongPackage;
    if (reason === 'roster_different_competition' && mode === 'compare') {
        return 'Выберите выгрузку этого же соревнования.';
    }
    return failures[reason] ?? wordings[mode].failure;
}

// Brings a roster onto this computer from its file, opens one that is already here, or compares a file with the open one.
// Each needs the roster's transfer code.
export function RosterForm(props: Props) {
    const { mode } = props;
    const wording = wordings[mode];
    const action = useWorkspaceAction();
    const file = useRef<HTMLInputElement>(null);
    const code = useRef<HTMLInputElement>(null);
    const disabled = useBusy() || action.busy || (mode === 'compare' && props.disabled);

    async function perform(packageFile: File | undefined, transferCode: string) {
        if (props.mode === 'open') {
            const { slotId } = props;
            return props.onOpen(() => invokeCommand('open_workspace_slot', { slotId, transferCode }));
        }
        const readPackage = () => readFileText(packageFile!);
        if (props.mode === 'compare') return props.onCompare(await readPackage(), transferCode);
        return props.onOpen(async () =>
            invokeCommand('import_workspace_slot', { packageText: await readPackage(), transferCode }),
        );
    }

    function submit(event: FormEvent) {
        event.preventDefault();
        if (disabled) return;
        if (mode === 'compare') props.onClear();
        const packageToRead = file.current?.files?.[0];
        const transferCode = code.current!.value.trim();
        code.current!.value = ''; // the code never stays on the screen
        const fileProblem = mode !== 'open' && findFileProblem(packageToRead, packageFile);
        if (fileProblem) return action.setProblem({ text: fileProblem, field: 'roster-file' });
        if (!isTransferCode(transferCode)) {
            return action.setProblem({ text: wrongTransferCode, field: 'roster-code' });
        }
        const failure = (rejection: unknown) => explainFailure(mode, rejection);
        void action.run({ failure }, () => perform(packageToRead, transferCode));
    }

    return (
        <form className="card roster-form" noValidate onSubmit={submit}>
            <h3>{wording.title}</h3>
            {mode === 'compare' && (
                <p className="muted">
                    Приложение сравнит файл с исходной выгрузкой, открытой на этом компьютере. Локальные старты и оценки
                    останутся в рабочем составе. Файл новой выгрузки и код к нему выдаёт организатор.
                </p>
            )}
            {mode !== 'open' && (
                <>
                    <label htmlFor="roster-file">Файл состава (.trevalon)</label>
                    <FilePicker
                        {...action.field('roster-file')}
                        ref={file}
                        accept=".trevalon"
                        disabled={disabled}
                        onChange={() => {
                            action.setProblem(null);
                            if (mode === 'compare') props.onClear();
                        }}
                    />
                </>
            )}
            <label htmlFor="roster-code">Код переноса</label>
            <p className="muted" id="roster-code-hint">
                {wording.hint}
            </p>
            <CodeInput {...action.field('roster-code', 'roster-code-hint')} ref={code} disabled={disabled} />
            <ActionProblem action={action} />
            <button type="submit" disabled={disabled}>
                {action.busy ? wording.busy : wording.submit}
            </button>
        </form>
    );
}
