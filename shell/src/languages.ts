// The languages that the user has chosen for the system's programs, where environment variables name them.

/** Returns the languages, the preferred one first, as in "zh-CN" and "zh". Empty where none is set. */
export function systemLanguages(env: NodeJS.ProcessEnv): string[] {
  const locale = env.LC_ALL || env.LC_MESSAGES || env.LANG || 'C'
  if (/^(C|POSIX)\b/.test(locale)) return []
  // LANGUAGE names only languages, while the locale also stands for the formats of numbers and dates.
  const chosen = env.LANGUAGE || locale
  const tags = chosen.split(':').flatMap((name) => {
    const [, language, region] = /^([a-z]{2,3})(?:_([A-Z]{2}))?(?=$|[.@])/.exec(name) ?? []
    return language ? [region ? `${language}-${region}` : language, language] : []
  })
  return [...new Set(tags)]
}
