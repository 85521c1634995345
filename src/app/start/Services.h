#pragma once

// Every service of the app, in the fixed order in which they are made and started. One object of this class is the
// app's whole life: main.cpp has one, and so has each test that needs services.
//
//     engine::Engine engine(...);
//     Services services;            // LoginLogic::instance, BookLogic::Instance … are there from here on
//     MainLogic::instance->Init();  // starts them; StartAppMono does it

#include <span>
#include <string_view>

class Services {
public:
    Services();
    // Ends the scene first, whose objects may still call services.
    ~Services();
    Services(const Services&) = delete;
    Services& operator=(const Services&) = delete;

    struct Entry {
        void (*make)();
        void (*drop)();
        void (*start)();  // null: others start it, or it needs no start
        std::string_view (*name)();
    };
    static std::span<const Entry> Table();
};
