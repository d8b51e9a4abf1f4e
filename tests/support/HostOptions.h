#pragma once

#include "session/ApplicationState.h"

// What the programs for tests take on their command line, in any order:
//
//     --data-folder DIR                  where the program keeps everything; must be given
//     --web-service PORT                 a port of this computer that takes the place of the organiser's web service
//     --certificate-authority FILE       the only authority that HTTPS trusts
//     --organiser-key HEX                the public key of an organiser whose documents are accepted
struct HostOptions {
    std::filesystem::path data_folder;
    Surroundings surroundings;

    // Anything else prints the usage and ends the program with status 2.
    static HostOptions read(int argument_count, char** arguments);
};
