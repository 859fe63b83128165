# What build-linux-libraries and build-windows-libraries share. They set $prefix, and source this file.

# begin WHAT FILE...: ends the script when the prefix was made by it and these files as they are now.
# Otherwise the work goes on in a folder of its own, and its output goes into a log that a failure shows.
begin() {
    recipe=$(cat "$0" "${BASH_SOURCE[0]}" "${@:2}" | sha256sum)
    [ "$(cat "$prefix/recipe" 2>/dev/null)" != "$recipe" ] || exit 0

    echo "== Building $1"
    work=$(mktemp -d)
    staged=$work/staged$prefix
    exec 3>&2 > "$work/log" 2>&1
    trap '[ $? = 0 ] || tail -n 40 "$work/log" >&3; rm -rf "$work"' EXIT
    cd "$work"
}

# download PACKAGE...: from the machine's own Debian mirror, without touching its apt set-up.
download() {
    mkdir -p sources lists/partial
    apt-get indextargets --no-release-info --format 'deb-src $(REPO_URI) $(RELEASE) main' \
        'Created-By: Packages' 'Release: bookworm' 'Component: main' | sort -u > sources/debian.list
    local apt=(apt-get -o Dir::Etc::sourcelist=/dev/null -o "Dir::Etc::sourceparts=$work/sources"
               -o "Dir::State::lists=$work/lists" -o Dir::Cache::pkgcache= -o Dir::Cache::srcpkgcache=
               -o APT::Sandbox::User=root)

    local pause
    for pause in 5 10 20 0; do # as in scripts/install-packages
        "${apt[@]}" update || true # another maker's source may want a key of its own
        ! "${apt[@]}" source --download-only "$@" || return 0
        sleep $pause
    done
    return 1
}

# build FOLDER [CMAKE OPTION...]: a static library, into $staged, with its copyright file.
build() {
    cmake -S "$1" -B "$1/out" -G Ninja -Wno-dev -DCMAKE_BUILD_TYPE=Release -DBUILD_SHARED_LIBS=OFF \
        -DCMAKE_INSTALL_PREFIX="$prefix" -DCMAKE_INSTALL_LIBDIR:STRING=lib "${@:2}"
    DESTDIR=$work/staged ninja -C "$1/out" install

    local source # as NAME=VERSION, for scripts/write-notices
    source=$(sed -E '1!d; s/ \((.*)\).*/=\1/' "$1/debian/changelog")
    install -D -m 644 "$1/debian/copyright" "$staged/copyright/$source"
}

# The old libraries stay in place until all the new ones are there.
finish() {
    echo "$recipe" > "$staged/recipe"
    mkdir -p "$(dirname "$prefix")"
    rm -rf "$prefix.new"
    mv "$staged" "$prefix.new"
    rm -rf "$prefix"
    mv "$prefix.new" "$prefix"
}
