import { readAccountCode } from '../client/errors';

const signIn = 'Войдите в кабинет и подтвердите второй фактор.';

const failures: Record<string, string> = {
    workspace_busy: 'Дождитесь окончания операции и повторите.',
    workspace_changed: 'Рабочий состав изменился. Откройте копию повторно.',
    operator_code_required: 'Введите личный код оператора этой установки.',
    invalid_operator_code: 'Не удалось подтвердить код оператора. Проверьте код и повторите.',
    access_denied: 'Не удалось подтвердить право на это соревнование.',
    second_factor_required: signIn,
    sign_in_required: signIn,
    rate_limited: 'Слишком много попыток. Подождите перед повторным вводом кода.',
    unavailable: 'Сайт сейчас недоступен. Проверьте подключение и повторите.',
    managed_access_denied:
        'Не удалось подтвердить права. Проверьте, что в кабинете открыт нужный аккаунт с подтверждённым вторым фактором.',
    managed_access_unavailable: 'Не удалось проверить доступ. Подключитесь к сайту и повторите.',
    managed_operator_code_invalid: 'Не удалось подтвердить код оператора для этой копии.',
    managed_grant_expired: 'Срок доступа истёк. Чтобы продлить его, нажмите у этой копии «Ещё» и «Обновить доступ».',
};

// Why the site exchanges nothing with the open copy until its permit is renewed.
export const exchangeFailures = {
    managed_grant_expired: 'Срок автономного доступа истёк. Обновите разрешение для этой копии.',
    managed_grant_revision_changed:
        'Редакция допуска на сайте изменилась. Закройте состав, затем нажмите у этой копии «Ещё» и «Обновить доступ».',
};

// Tells the user why something with a copy prepared by the account failed, or else the given text. What is asked for may have
// texts of its own.
export const explainManaged =
    (otherwise: string, own: Record<string, string> = {}) =>
    (rejection: unknown) => {
        const code = readAccountCode(rejection) ?? '';
        return own[code] ?? failures[code] ?? otherwise;
    };
