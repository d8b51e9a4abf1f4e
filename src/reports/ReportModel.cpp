/*
 * Turns a selection and the gathered inputs into the sections, headings and notes of a printable
 * document. select_report_programs checks the selection against the roster; build_report_model
 * later sorts the inputs of those programs and runs build_sections once for each. That builds a
 * lookup context per program and picks the master list, the start list or the result sections by
 * what the form holds. The first failure ends the whole document, so no partial one comes out.
 * Headings and the sheet heading are written last, because they quote revisions and notes that
 * must exist by then.
 */
#include "reports/ReportModel.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>

#include "base/Collect.h"
#include "reports/ReportTexts.h"
#include "reports/ResultSections.h"

using Scope = ReportForm::Scope;
using Content = ReportForm::Content;

// The pointers returned lead into roster.programs, so the roster must outlive them and keep its
// programs in place.
Result<std::vector<DesktopRosterProgram const*>> select_report_programs(DesktopRoster const& roster, DesktopReportSelection const& selection)
{
    auto const& [kind, program_id, class_id] = selection;
    auto const scope = form_of(kind).covers;
    // Both ids must be present exactly when the scope asks for them: a class document needs
    // program and class, a program document only the program, and a document of all programs
    // neither. A superfluous id fails just like a lacking one.
    if (program_id.has_value() != (scope != Scope::AllPrograms) || class_id.has_value() != (scope == Scope::Class))
        return fail(ErrorCode::report_invalid_selection);

    std::vector<DesktopRosterProgram const*> programs;
    for (auto const& program : roster.programs) {
        // Without a program id each program passes; with one, only the program that bears it.
        if (!program_id || program.id == *program_id)
            programs.push_back(&program);
    }
    // An empty list is an error only where a program was named. A roster without programs passes
    // here, and build_report_model then ends in report_unavailable because no section comes about.
    if (program_id && programs.empty())
        return fail(ErrorCode::report_invalid_selection);
    // front() exists here: a class id is accepted only together with a program id, and a named
    // program that was not found has already failed. The class must belong to that very program,
    // not merely to the roster.
    if (class_id && std::ranges::find(programs.front()->classes, *class_id, &DesktopRosterClass::id) == programs.front()->classes.end())
        return fail(ErrorCode::report_invalid_selection);
    return programs;
}

// One row per entry, so a pair entered in two classes stands here twice, unlike in the start list,
// where one start gathers all its entries.
static Result<DesktopReportSection> build_master_list(ReportProgramContext const& context)
{
    DesktopReportSection section {
        .program_id = context.program.id,
        .notes = { "Допущенные заявки по сохранённому составу." },
        .columns = { { "Спортсмен", {}, 31 }, { "Лошадь", {}, 25 }, { "Команда", {}, 21 }, { "Зачёт", {}, 23 } },
    };
    section.heading = TRY(format_program_caption(context.program));
    add_arena(section.notes, context.program);

    std::vector<DesktopRosterEntry const*> entries;
    for (auto const& [_, entry] : context.entries)
        entries.push_back(entry);
    // The map yields entries by id. Sorting groups them by class id, not by class name, then by
    // athlete and horse; the entry id comes last so that equal names still have a fixed order,
    // which the token over the document relies on.
    sort_by(entries, &DesktopRosterEntry::class_id, &DesktopRosterEntry::athlete_name, &DesktopRosterEntry::horse_name, &DesktopRosterEntry::id);
    for (auto const* entry : entries) {
        auto const* ranking = TRY(look_up(context.classes, entry->class_id));
        auto const performance = context.performances_of_entries.find(entry->id); // none where the program's starts can't be collected
        section.rows.push_back({
            .cells = { entry->athlete_name, entry->horse_name, entry->team_name.value_or(""), ranking->name },
            .entry_ids = { entry->id },
            .performance_id = performance == context.performances_of_entries.end() ? entry->performance_id : performance->second->performance_id,
        });
    }
    return section;
}

// Reads draw.current without a check except for confirmed starts, so the caller must have made
// sure that there is a current draw.
static Result<std::string> describe_source(Content content, DesktopProgramDraw const& draw)
{
    if (content == Content::ConfirmedStarts)
        return "Источник — сохранённая копия стартов из локальной сети.";
    switch (draw.current->source) {
    case DesktopDrawSource::Generated:
        return fmt::format("Сохранённая жеребьёвка, редакция {}.", draw.revision);
    case DesktopDrawSource::Manual:
        return fmt::format("Сохранённый ручной порядок, редакция {}.", draw.revision);
    case DesktopDrawSource::Imported:
        // An imported order without its revision leaves the switch and ends as storage_unavailable
        // below, since the note could not say which revision was printed.
        if (draw.current->imported_revision)
            return fmt::format("Стартовый порядок из пакета, редакция {}.", *draw.current->imported_revision);
    }
    return fail(ErrorCode::storage_unavailable);
}

// Fills one row of the start list. The seven cells must keep the order of the columns in
// build_start_list.
static Result<DesktopReportRow> build_start(ReportProgramContext const& context, DesktopDrawItem const& start, DesktopDrawRow const& performance, TimeZone const& zone)
{
    std::vector<std::string_view> classes;
    // Classes keep the order of the entries, one line each, while the set drops repeated teams and
    // sorts the rest. Two entries of one team in classes A and B give two lines of classes and a
    // single team.
    std::set<std::string_view> teams;
    for (auto const& entry_id : performance.entry_ids) {
        auto const* entry = TRY(look_up(context.entries, entry_id));
        classes.push_back(TRY(look_up(context.classes, entry->class_id))->name);
        if (entry->team_name)
            teams.insert(*entry->team_name);
    }
    auto const time = start.starts_at ? TRY(format_report_timestamp(*start.starts_at, zone, context.program.day)) : "";
    // front() needs at least one entry; ReportProgramContext::create rejects draw rows that have
    // none. The first entry supplies athlete and horse for the whole start.
    auto const* pair = TRY(look_up(context.entries, performance.entry_ids.front()));
    return DesktopReportRow {
        .cells = {
            std::to_string(start.position),
            start.start_number.value_or(""),
            time,
            pair->athlete_name,
            pair->horse_name,
            fmt::format("{}", fmt::join(classes, "\n")),
            fmt::format("{}", fmt::join(teams, "\n")),
        },
        .entry_ids = performance.entry_ids,
        .performance_id = start.performance_id,
    };
}

// Every performance stands in the list once, and the positions have no gap. While a pair that came after the draw has no
// start, there is no list to print.
static Result<DesktopReportSection> build_start_list(Content content, DesktopRosterCompetition const& competition, ReportProgramContext const& context)
{
    auto const zone = TimeZone::find(competition.timezone);
    // Checked before anything reads the draw: describe_source and the loop below dereference
    // current, and the times need the zone.
    if (!context.draw.current || !zone)
        return fail(ErrorCode::report_unavailable);
    DesktopReportSection section {
        .program_id = context.program.id,
        .columns = { { "Поз.", {}, 7 }, { "№", {}, 8 }, { "Время старта", {}, 14 }, { "Спортсмен", {}, 26 }, { "Лошадь", {}, 20 }, { "Зачёты", {}, 23 }, { "Команда", {}, 19 } },
    };
    section.heading = TRY(format_program_caption(context.program));
    section.notes.push_back(TRY(describe_source(content, context.draw)));
    section.notes.push_back(fmt::format("Время соревнования: {}.", competition.timezone));
    add_arena(section.notes, context.program);

    // A copy, because the context refers to a constant draw and the items need sorting by position
    // before the check for gaps.
    auto starts = context.draw.current->items;
    sort_by(starts, &DesktopDrawItem::position);
    // Also a copy, from which each start takes its performance out. What remains after the loop
    // has no start.
    auto waiting = context.performances;
    for (auto const& start : starts) {
        auto const performance = waiting.extract(start.performance_id);
        // extract gives an empty handle for an unknown performance and also for one already taken,
        // so a duplicate start fails here. The position must be one more than the rows so far:
        // after two rows only 3 passes, and positions 1, 2, 4 or 1, 1 fail.
        if (!performance || start.position != section.rows.size() + 1)
            return fail(ErrorCode::storage_unavailable);
        section.rows.push_back(TRY(build_start(context, start, *performance.mapped(), *zone)));
    }
    // With three performances and two starts, one is left here. This is report_unavailable with
    // advice instead of storage_unavailable, because the operator can mend it by saving a new
    // order.
    if (!waiting.empty())
        return fail(WorkspaceError(ErrorCode::report_unavailable, "В стартовый лист вошли не все допущенные пары. Сохраните новый порядок в разделе «Старты»."));
    return section;
}

// The context refers to the roster and to the inputs and lives only for this call.
static Result<std::vector<DesktopReportSection>> build_sections(DesktopRoster const& roster, DesktopReportSelection const& selection, ReportProgramInputs const& inputs)
{
    auto const context = TRY(ReportProgramContext::create(roster, inputs));
    auto const content = form_of(selection.kind).holds;
    switch (content) {
    case Content::Entries:
        return std::vector { TRY(build_master_list(context)) };
    case Content::SavedStarts:
    case Content::ConfirmedStarts:
        return std::vector { TRY(build_start_list(content, roster.competition, context)) };
    case Content::Results:
        return build_result_sections(context, selection.class_id);
    }
    __builtin_unreachable();
}

// A competition of one day shows a single date; one from the 12th to the 13th shows both with a
// dash between them.
static Result<std::string> format_competition_dates(DesktopRosterCompetition const& competition)
{
    auto const first = TRY(format_report_date(competition.starts_on));
    auto const last = TRY(format_report_date(competition.ends_on));
    return first == last ? first : first + " — " + last;
}

Result<DesktopReportDocument> build_report_model(DesktopRoster const& roster, DesktopReportSelection const& selection, std::vector<ReportProgramInputs> const& inputs)
{
    std::vector<ReportProgramInputs const*> programs;
    for (auto const& program : inputs)
        programs.push_back(&program);
    // The inputs may arrive in any order. Sorting by day, order within the day and finally id
    // makes the sequence of sections depend on the data alone. The key consists of references, so
    // no strings are copied.
    sort_by(programs, [](ReportProgramInputs const* inputs) {
        auto const& program = *inputs->program;
        return std::tie(program.day, program.order_in_day, program.id);
    });

    auto const form = form_of(selection.kind);
    DesktopReportDocument document {
        .kind = selection.kind,
        .title = std::string(form.title),
        .warnings = { "Предварительная форма. Для официальной выдачи нужны подтверждённые даты рождения, статус и реквизиты соревнования, подписи ответственных лиц." },
    };
    for (auto const* program : programs)
        std::ranges::move(TRY(build_sections(roster, selection, *program)), std::back_inserter(document.sections));
    // This must precede the uses of front() below: a section can only come from a program, so past
    // this point both lists have a first element.
    if (document.sections.empty())
        return fail(ErrorCode::report_unavailable);

    auto const dates = TRY(format_competition_dates(roster.competition));
    document.headings = { roster.competition.name, dates, "Закрытый документ секретариата" };
    // The revision is that of the first program after sorting. This heading has to be pushed last,
    // as the sheet heading reads it back with back().
    if (form.holds == Content::ConfirmedStarts)
        document.headings.push_back(fmt::format("Подтверждено координатором, редакция {}.", programs.front()->draw.revision));
    // Only the start list of a single program gets a sheet heading, made of its caption and its
    // revision. For saved starts the text is the first note, which is the source because
    // build_start_list pushes that before the time zone and the arena.
    if (form.covers == Scope::Program && (form.holds == Content::SavedStarts || form.holds == Content::ConfirmedStarts)) {
        auto const& list = document.sections.front();
        auto const& revision = form.holds == Content::ConfirmedStarts ? document.headings.back() : list.notes.front();
        document.sheet_heading = fmt::format("{} · {}", list.heading, revision);
    }
    // One overruled program marks the whole document. gather_inputs sets the flag for saved starts
    // only.
    if (std::ranges::any_of(programs, &ReportProgramInputs::is_overruled))
        document.mark = "Не подтверждён координатором";
    return document;
}
