/*
 * Checks the marks of one judge against the lines of a profile and adds up their points. The first
 * pass goes over the marks and refuses repeated, unknown or disallowed ones; the second goes over
 * the profile, finds missing lines and sums the rest. A line without a mark is no error but makes
 * the sheet incomplete.
 */
#include "core/dressage/ScoreSheet.h"

#include <algorithm>

#include "core/dressage/Violation.h"

namespace dressage {

RuleResult<> validate_mark_step(ScoreElement const& element, std::optional<Decimal> mark)
{
    if (!mark)
        return {};
    if (*mark < Decimal { 0 } || *mark > element.max_mark)
        return fail(mark_out_of_range.at(element.id));
    // The step is tested before the division, which a step of 0 would make undefined. With a step
    // of 0.5, a mark of 6.5 passes since 6500 % 500 is 0, while 6.3 leaves 300 and fails.
    if (element.mark_step <= Decimal { 0 } || mark->thousandths % element.mark_step.thousandths != 0)
        return fail(invalid_mark_step.at(element.id));
    return {};
}

RuleResult<SheetCheck> check_score_sheet_marks(std::span<ScoreElement const> elements, std::span<SheetMark const> marks)
{
    for (auto mark = marks.begin(); mark != marks.end(); ++mark) {
        // Only the marks before this one are searched; when none has the same id, the search ends
        // at the mark itself.
        if (std::ranges::find(marks.begin(), mark, mark->element_id, &SheetMark::element_id) != mark)
            return fail(duplicate_score_element.at(mark->element_id));
        auto element = std::ranges::find(elements, mark->element_id, &ScoreElement::id);
        if (element == elements.end())
            return fail(unknown_score_element.at(mark->element_id));
        TRY(validate_mark_step(*element, mark->mark));
    }

    SheetCheck check;
    // Going by the profile puts unmarked_elements in sheet order, whatever the order of the marks.
    for (auto const& element : elements) {
        auto mark = std::ranges::find(marks, element.id, &SheetMark::element_id);
        if (mark == marks.end())
            return fail(missing_score_element.at(element.id));
        if (mark->mark)
            check.raw_points.thousandths += element.points_for(*mark->mark).thousandths;
        else
            check.unmarked_elements.emplace_back(element.id);
    }
    check.complete = check.unmarked_elements.empty();
    if (check.complete)
        check.fill_state = FillState::AllMarked;
    else if (check.unmarked_elements.size() < elements.size())
        check.fill_state = FillState::PartlyMarked;
    return check;
}

RuleResult<SheetCheckResponse> check_sheet_request(ScoreProfile const& profile, std::span<SheetMark const> marks)
{
    // The profile must pass first, because its lines and steps are the measure for the marks.
    TRY(check_score_schema(profile));
    auto check = TRY(check_score_sheet_marks(profile.elements, marks));
    return SheetCheckResponse { std::move(check), profile.max_score };
}

}
