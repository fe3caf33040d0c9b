import { type FormEvent, useState } from 'react';
import { useProvider } from '../../core/use_provider';
import * as DataProviders from '../../data/data_providers';

export function LoginPage() {
  const auth = useProvider(DataProviders.authStore);
  const [error, setError] = useState('');
  const submit = (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    const form = new FormData(event.currentTarget);
    auth.login(String(form.get('account')), String(form.get('password'))).catch((failure) => {
      setError(String(failure.error));
    });
  };
  return (
    <form onSubmit={submit}>
      <input name="account" aria-label="账号" />
      <input name="password" type="password" aria-label="密码" />
      <button type="submit">登录</button>
      <p role="alert">{error}</p>
    </form>
  );
}
