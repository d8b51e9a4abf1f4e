import { readAccountCode } from '../client/errors';
import type { AccountError } from '../client/records';
import type { Problem } from '../client/useAction';

const failures: Partial<Record<AccountError, string>> = {
    busy: 'Дождитесь завершения текущего действия.',
    invalid_input: 'Проверьте введённые данные.',
    rejected: 'Веб-кабинет отклонил введённые данные. Проверьте их и повторите.',
    unavailable: 'Сайт недоступен. Проверьте подключение и повторите.',
    invalid_response: 'Не удалось прочитать ответ сайта. Повторите действие.',
    sign_in_required: 'Войдите в кабинет снова.',
    access_denied: 'Доступ изменился. Обновите список соревнований.',
    rate_limited: 'Слишком много попыток. Подождите и повторите.',
};

// The password or the code, whichever is asked for: it is to be mended when the site rejects what was entered.
export const secretField = 'account-secret';

export function explain(rejection: unknown): Problem {
    const code = readAccountCode(rejection);
    return {
        text: failures[code as AccountError] ?? 'Не удалось выполнить действие. Повторите попытку.',
        field: code === 'rejected' ? secretField : undefined,
    };
}

const importFailures: Record<string, string> = {
    workspace_busy: 'Дождитесь окончания операции. Если состав уже открыт, закройте его перед переключением.',
    roster_conflict:
        'Для этого соревнования уже сохранена другая версия состава. Откройте её и выберите «Сравнить с другой выгрузкой». Файл новой выгрузки и код к нему выдаёт организатор.',
};

export const explainImport = (rejection: unknown) =>
    importFailures[readAccountCode(rejection) ?? ''] ??
    'Не удалось сохранить состав на этом компьютере. Подготовьте пакет заново.';
