/*
 * Holds the refusals of the dressage rules as constants, each a pair of code and message, so that
 * a rule and its wording are written once and shared by the checks. A check picks a constant, adds
 * the place of the fault with at and passes the result to fail. Where no field is to blame, code
 * and message are read directly, as get_score_schema does.
 */
#pragma once

#include <string_view>

#include "core/RuleError.h"

namespace dressage {

// What can be wrong with a dressage protocol: return fail(mark_out_of_range.at(element.id));
struct Violation {
    // Spelled like the constant that holds it. Both texts are views of string literals, so they
    // stay valid for the whole run.
    std::string_view code;
    std::string_view message;

    // The path is what varies between two uses of one violation: an element id such as
    // exercise_01, the name of a position, or a fixed name such as sheets.
    RuleError at(std::string_view path) const { return RuleError::field(path, code, message); }
};

// clang-format off
inline constexpr Violation
    unsupported_score_schema   { "unsupported_score_schema",   "Версия формата схемы не поддерживается" },
    unsupported_score_profile  { "unsupported_score_profile",  "Редакция судейского листа не поддерживается" },
    score_schema_mismatch      { "score_schema_mismatch",      "Схема не совпадает с неизменяемой редакцией листа" },
    invalid_score_panel        { "invalid_score_panel",        "Нужен уникальный состав H/C/B либо E/C/M" },
    duplicate_score_element    { "duplicate_score_element",    "Одна строка листа передана дважды" },
    unknown_score_element      { "unknown_score_element",      "Неизвестная строка судейского листа" },
    mark_out_of_range          { "mark_out_of_range",          "Оценка выходит за шкалу строки" },
    invalid_mark_step          { "invalid_mark_step",          "Оценка не соответствует допустимому шагу" },
    missing_score_element      { "missing_score_element",      "В полном вводе отсутствует строка листа" },
    score_judge_mismatch       { "score_judge_mismatch",       "Лист не соответствует назначению судьи" },
    duplicate_score_sheet      { "duplicate_score_sheet",      "Лист судьи передан дважды" },
    incomplete_score_sheet     { "incomplete_score_sheet",     "Для итога нужны все оценки судейского листа" },
    incomplete_judge_panel     { "incomplete_judge_panel",     "Для итога нужны листы всех назначенных судей" },
    incomplete_official_record { "incomplete_official_record", "Общий судейский акт не завершён" },
    invalid_official_record    { "invalid_official_record",    "Несогласованный общий судейский акт" };
// clang-format on

}
