/*
 * Gives every error code its fixed name and a default Russian text, and builds errors from them.
 * One constant table serves both purposes: the numeric value of a code is its index there, so a
 * lookup is a plain array access without a search. An error takes either the table's text or one
 * that the caller supplies, while the name depends on the code alone.
 */
#include "base/WorkspaceError.h"

#include <utility>

namespace {

// One row of the table. Both views point at string literals, which live as long as the program, so
// the rows can be constexpr and handed out without copying.
struct CodeText {
    // Spelled like the enumerator, and seen outside the program, so a change here changes what
    // pages and other computers receive.
    std::string_view name;
    // Shown to the operator when no other text is given. Some messages spell out limits, such as
    // 120 characters for a name, 43 for an opening code or 5 minutes for a lease. They are plain
    // text, so a change of such a limit has to be repeated here by hand.
    std::string_view message;
};

// In the order of the codes.
constexpr CodeText code_texts[] {
    { "invalid_name", "Название должно содержать от 1 до 120 символов без переносов строк." },
    { "workspace_exists", "На этом устройстве уже есть локальный проект." },
    { "workspace_busy", "Дождитесь завершения текущего действия с составом." },
    { "workspace_changed", "Эта рабочая копия больше не открыта. Выберите состав заново." },
    { "managed_access_denied", "Разрешение оператора не допускает это действие." },
    { "managed_grant_expired", "Срок автономного доступа истёк. Подключитесь к сайту и продлите доступ." },
    { "managed_grant_revision_changed", "Редакция допуска на сайте изменилась. Обновите разрешение для этой копии." },
    { "managed_access_unavailable", "Не удалось проверить доступ. Повторите после подключения к сайту." },
    { "managed_exchange_upgrade_required", "Для автоматической сверки нужна рабочая копия с новым автономным допуском." },
    { "managed_operator_code_invalid", "Не удалось подтвердить код оператора для этой копии." },
    { "storage_unavailable", "Не удалось открыть или сохранить локальный проект." },
    { "invalid_transfer_code", "Проверьте код открытия. Он состоит из 43 символов." },
    { "invalid_roster_package", "Не удалось открыть пакет. Проверьте файл и код." },
    { "unsupported_roster_version", "Эта версия пакета требует обновления приложения." },
    { "roster_different_competition", "Этот пакет относится к другому соревнованию." },
    { "roster_conflict", "Для этого соревнования уже сохранён другой пакет." },
    { "roster_not_imported", "В локальном проекте пока нет сохранённого состава." },
    { "roster_platform_unavailable", "Открытие пакета состава доступно в приложении для Windows." },
    { "draw_locked", "Откройте локальный состав, чтобы продолжить." },
    { "draw_program_invalid", "Программа отсутствует в открытом составе." },
    { "draw_unavailable", "Жеребьёвка этой программы недоступна в приложении." },
    { "draw_input_invalid", "Проверьте состав и параметры жеребьёвки." },
    { "draw_constraints_failed", "Не удалось получить порядок с заданными интервалами." },
    { "draw_time_invalid", "Проверьте местное время, интервалы и паузы расписания." },
    { "draw_stale", "Предпросмотр устарел. Сформируйте его заново." },
    { "draw_confirmation_required", "Укажите причину и подтвердите запись новой редакции." },
    { "draw_revision_not_found", "Сохранённая редакция стартового листа не найдена." },
    { "draw_export_unprepared", "Для передачи нужны выступления, подготовленные на сайте до выгрузки состава." },
    { "draw_lan_busy", "Порядок этой программы сейчас сверяет другой компьютер. Он освободится не позже чем через 5 минут." },
    { "draw_lan_lease_expired", "Аренда больше не действует. Запросите новый предпросмотр у координатора." },
    { "draw_lan_conflict", "Редакция координатора или данные команды отличаются. Проверьте сохранённую правку." },
    { "results_unavailable", "Для программы нужна поддерживаемая редакция профиля и назначенная коллегия." },
    { "results_input_invalid", "Проверьте оценки, показатели фаз и решение судьи." },
    { "results_incomplete", "Для расчёта укажите данные бумажного протокола и подтвердите перенос." },
    { "results_stale", "Открытая редакция устарела. Обновите результаты." },
    { "results_setup_required", "Сначала сохраните нормы времени и хронометраж." },
    { "results_setup_locked", "После первой записи результата нормы программы закреплены." },
    { "results_correction_required", "Укажите причину исправления уже подтверждённого результата." },
    { "score_sync_invalid", "Не удалось принять журнал оценок. Проверьте файл и открытый состав." },
    { "score_sync_export_too_large", "Журнал слишком велик для одного файла обмена. Локальный ввод доступен." },
    { "score_sync_pending", "В журнале есть оценки, требующие сверки. Сначала проверьте расхождения." },
    { "score_sync_stale", "Журнал изменился. Снова откройте список оценок." },
    { "jumping_sync_invalid", "Не удалось принять протоколы конкура. Проверьте файл и открытый состав." },
    { "jumping_sync_export_too_large", "Журнал конкура слишком велик для одного файла обмена." },
    { "jumping_sync_pending", "Есть протоколы конкура, требующие сверки. Сначала подтвердите выбранную редакцию." },
    { "jumping_sync_stale", "Редакции протокола изменились. Снова откройте список для сверки." },
    { "jumping_sync_setup_mismatch", "Нормы времени и хронометраж отличаются от настроек выбранного протокола." },
    { "report_invalid_selection", "Выберите документ, программу и зачёт." },
    { "report_unavailable", "Для выбранного документа пока недостаточно данных." },
    { "report_stale", "Данные изменились. Сформируйте предпросмотр заново." },
    { "report_writing_failed", "Не удалось сохранить файл в папку выгрузок." },
    { "backup_invalid", "Не удалось открыть резервную копию. Проверьте файл, код и версию приложения." },
    { "backup_destination_not_empty", "На этом компьютере уже есть проект. Для восстановления откройте пустой профиль." },
    { "backup_writing_failed", "Не удалось сохранить или открыть папку резервных копий." },
};
// Compares only the number of rows with the number of codes. It stops the build when a row is
// missing or left over, but two swapped rows have the right count too, so a new row must stand at
// the same place as its enumerator.
static_assert(std::size(code_texts) == error_code_count, "every code has a name and a text");

}

// ErrorCode::workspace_changed has the value 3 and so gets the fourth row. The code must be a real
// one: `end` equals the number of rows and would index past the last. The view stays valid for the
// whole run.
std::string_view error_code_name(ErrorCode code)
{
    return code_texts[static_cast<std::size_t>(code)].name;
}

// Not explicit, so a bare ErrorCode turns into a complete error wherever one is expected, also in
// a comparison. The text is copied from the table into a string of the error's own.
WorkspaceError::WorkspaceError(ErrorCode code)
    : WorkspaceError(code, std::string(code_texts[static_cast<std::size_t>(code)].message))
{
}

// For a message that says more than the table does. Equality covers both members, so an error made
// here with another text is unequal to one made from the same code alone; compare the `code`
// members where only the kind of failure matters.
WorkspaceError::WorkspaceError(ErrorCode code, std::string message)
    : code(code)
    , message(std::move(message))
{
}
