// Turns the (type, name) pairs of an operation's row into a list: VIDUDI_EACH(f, (int, a), (bool, b)) is
// f(int, a), f(bool, b). Up to 20 pairs.
#pragma once

#define VIDUDI_PARAMETER(type, name) type name

#define VIDUDI_EACH(f, ...) __VA_OPT__(VIDUDI_EACH1(f, __VA_ARGS__))
#define VIDUDI_EACH1(f, pair, ...) f pair __VA_OPT__(, VIDUDI_EACH2(f, __VA_ARGS__))
#define VIDUDI_EACH2(f, pair, ...) f pair __VA_OPT__(, VIDUDI_EACH3(f, __VA_ARGS__))
#define VIDUDI_EACH3(f, pair, ...) f pair __VA_OPT__(, VIDUDI_EACH4(f, __VA_ARGS__))
#define VIDUDI_EACH4(f, pair, ...) f pair __VA_OPT__(, VIDUDI_EACH5(f, __VA_ARGS__))
#define VIDUDI_EACH5(f, pair, ...) f pair __VA_OPT__(, VIDUDI_EACH6(f, __VA_ARGS__))
#define VIDUDI_EACH6(f, pair, ...) f pair __VA_OPT__(, VIDUDI_EACH7(f, __VA_ARGS__))
#define VIDUDI_EACH7(f, pair, ...) f pair __VA_OPT__(, VIDUDI_EACH8(f, __VA_ARGS__))
#define VIDUDI_EACH8(f, pair, ...) f pair __VA_OPT__(, VIDUDI_EACH9(f, __VA_ARGS__))
#define VIDUDI_EACH9(f, pair, ...) f pair __VA_OPT__(, VIDUDI_EACH10(f, __VA_ARGS__))
#define VIDUDI_EACH10(f, pair, ...) f pair __VA_OPT__(, VIDUDI_EACH11(f, __VA_ARGS__))
#define VIDUDI_EACH11(f, pair, ...) f pair __VA_OPT__(, VIDUDI_EACH12(f, __VA_ARGS__))
#define VIDUDI_EACH12(f, pair, ...) f pair __VA_OPT__(, VIDUDI_EACH13(f, __VA_ARGS__))
#define VIDUDI_EACH13(f, pair, ...) f pair __VA_OPT__(, VIDUDI_EACH14(f, __VA_ARGS__))
#define VIDUDI_EACH14(f, pair, ...) f pair __VA_OPT__(, VIDUDI_EACH15(f, __VA_ARGS__))
#define VIDUDI_EACH15(f, pair, ...) f pair __VA_OPT__(, VIDUDI_EACH16(f, __VA_ARGS__))
#define VIDUDI_EACH16(f, pair, ...) f pair __VA_OPT__(, VIDUDI_EACH17(f, __VA_ARGS__))
#define VIDUDI_EACH17(f, pair, ...) f pair __VA_OPT__(, VIDUDI_EACH18(f, __VA_ARGS__))
#define VIDUDI_EACH18(f, pair, ...) f pair __VA_OPT__(, VIDUDI_EACH19(f, __VA_ARGS__))
#define VIDUDI_EACH19(f, pair, ...) f pair __VA_OPT__(, VIDUDI_EACH20(f, __VA_ARGS__))
#define VIDUDI_EACH20(f, pair) f pair
