// How the benchmarks take their times.
#pragma once

#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>

double seconds(auto work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// Runs a measurement, which answers its seconds or -1 for a failure, in a process of its own. Memory that
// the system hands out for the first time can cost more than the work done in it. In one process a small job
// would find all it needs left over from the job before, and a large one would not.
double inNewProcess(auto measure) {
  int channel[2];
  if (pipe(channel) != 0) return -1;
  if (fork() == 0) {
    const double time = measure();
    _exit(write(channel[1], &time, sizeof time) == sizeof time ? 0 : 1);
  }
  close(channel[1]);
  double time = -1;
  if (read(channel[0], &time, sizeof time) != sizeof time) time = -1;
  close(channel[0]);
  wait(nullptr);
  return time;
}

// Prints the times of a job and of ten times as much, the best of several runs each. True when that took at
// most twelve times as long.
bool growsInLine(const char* items, int count, auto measure) {
  constexpr int kRuns = 7;
  double small = 1e9, large = 1e9;
  for (int run = 0; run < kRuns; ++run) {
    small = std::min(small, inNewProcess([&] { return measure(count); }));
    large = std::min(large, inNewProcess([&] { return measure(10 * count); }));
  }
  if (small < 0 || large < 0) {
    std::fprintf(stderr, "%s: the job has failed\n", items);
    return false;
  }
  std::printf("%d %s: %.3f s; %d: %.3f s; ratio %.2f (at most 12)\n", count, items, small, 10 * count, large,
              large / small);
  return large <= 12 * small;
}
