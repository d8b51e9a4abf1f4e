#pragma once

#include <climits>
#include <cstdlib>
#include <new>

// For one file of a test program, whose `new` this replaces: how often it still succeeds in this thread.
static thread_local int allocations_left = INT_MAX;

// Not inlined, or g++ takes what fits together for a mismatch.
[[gnu::noinline]] void* operator new(std::size_t size)
{
    if (auto* memory = allocations_left > 0 ? std::malloc(size) : nullptr) {
        --allocations_left;
        return memory;
    }
    throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }
