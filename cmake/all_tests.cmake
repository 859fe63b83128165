# ./test copies this into build/, so that one run of ctest covers all builds and what lies between them.
subdirs(linux windows asan tsan)
add_test(windows_matches_linux linux/tests/tools/host/cross_platform_tests --gtest_brief=1)
set_tests_properties(windows_matches_linux PROPERTIES TIMEOUT 900 RESOURCE_LOCK wine-display)
