/*
 * Checks single values of a jumping protocol, so that entry and scoring refuse the same things
 * with the same codes. Each function looks at its arguments alone and keeps no state. Those that
 * take a phase put its index, counted from 0, into the path of the error.
 */
#include "core/jumping/Checks.h"

#include <fmt/format.h>

#include "base/Text.h"

namespace jumping {

RuleResult<> check_schema_version(std::uint32_t version)
{
    if (version != schema_version)
        return fail(RuleError::unsupported_version("jumping_schema_version", "Поддерживается версия схемы конкура 1"));
    return {};
}

RuleResult<Decimal> time_limit_of_phase(std::size_t phase, Decimal time_allowed)
{
    auto violation = [&](std::string_view message) {
        return fail(RuleError::field(fmt::format("time_allowed.{}", phase), "jumping_time_allowed", message));
    };
    if (time_allowed.thousandths < 1)
        return violation("Норма времени должна быть положительной");
    Decimal limit;
    // The builtin reports a product that does not fit instead of overflowing, which would be
    // undefined for signed numbers. An allowed time of 65 s gives a limit of 130 s.
    if (__builtin_mul_overflow(time_allowed.thousandths, 2, &limit.thousandths))
        return violation("Двойная норма не помещается в допустимый диапазон");
    return limit;
}

RuleResult<> check_decision(Decision const& decision)
{
    // Blanks alone are no reason, yet blanks around the text count towards the 1000. Other kinds
    // of decision pass whatever their reason.
    if (decision.kind == Decision::Kind::Eliminated && (trim(decision.reason).empty() || count_characters(decision.reason) > 1000))
        return fail(RuleError::field("decision.reason", "jumping_reason_required", "Для исключения нужна причина длиной от 1 до 1000 знаков"));
    return {};
}

RuleResult<> check_elapsed(std::size_t phase, std::optional<Decimal> elapsed, Timing timing)
{
    auto violation = [&](std::string_view code, std::string_view message) {
        return fail(RuleError::field(fmt::format("phases.{}.elapsed", phase), code, message));
    };
    if (elapsed && elapsed->thousandths < 0)
        return violation("jumping_negative_time", "Время не может быть отрицательным");
    // A missing time passes; whether one is needed is decided in scoring.
    if (elapsed && elapsed->thousandths % elapsed_step_of(timing).thousandths != 0)
        return violation("jumping_time_precision", "Точность времени не соответствует способу хронометража");
    return {};
}

}
