#pragma once

#include "core/dressage/Totals.h"
#include "core/jumping/Scoring.h"
#include "json/Record.h"

// The answers of the rules as JSON. A stored result keeps them whole, and reports read them back:
//
//     auto response = TRY_OR(json::read<dressage::ComputeResponse>(*document.calculation), ErrorCode::storage_unavailable);

template<>
struct json::TableOf<dressage::ComputeResponse> {
    static Table const fields;
};
template<>
struct json::TableOf<dressage::JudgeResponse> {
    static Table const fields;
};
template<>
struct json::Type<dressage::Elimination> {
    static Result<> read(Node const&, dressage::Elimination&);
    static void write(std::string& out, dressage::Elimination const&);
};

template<>
struct json::TableOf<jumping::Response> {
    static Table const fields;
};
template<>
struct json::TableOf<jumping::PhaseOutcome> {
    static Table const fields;
};
template<>
struct json::TableOf<jumping::Elimination> {
    static Table const fields;
};
