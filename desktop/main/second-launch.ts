const PROCESS_SERIAL_NUMBER = /^-psn_\d+_\d+$/;
const SCRIPT = /\.[mc]?js$/i;
const INTERNAL_OPTION =
  /^(--zova(-|=|$)|--(helper|brain|runner)(-|=|$)|--(eval|print|require|import)(=|$)|-[epr]([^-]|$))/;

/** A person starts ZOVA with nothing but options; scripts and helpers come with a file or an internal option. */
export function isUserStyleLaunch(argv: readonly string[]): boolean {
  return argv
    .slice(1)
    .every(
      (argument) =>
        PROCESS_SERIAL_NUMBER.test(argument) ||
        (argument.startsWith("-") && !SCRIPT.test(argument) && !INTERNAL_OPTION.test(argument)),
    );
}

/** The name of an ignored launch, safe to print. */
export function launchName(argv: readonly string[]): string {
  const name = argv[1]?.split(/[\\/]/).pop() ?? "";
  // biome-ignore lint/suspicious/noControlCharactersInRegex: control characters are what must not reach the terminal
  return name.replace(/[\u0000-\u001f\u007f]/g, "?");
}
