#pragma once

#include <string_view>

// What ties the program to the web service of one organiser. These hosts exist nowhere.

constexpr std::string_view production_host = "trevalon.invalid";
constexpr std::string_view test_host = "test.trevalon.invalid";

// The beginning of the codes that the service gives out for the exchange of marks and protocols.
constexpr std::string_view score_token_prefix = "tvscore_";
